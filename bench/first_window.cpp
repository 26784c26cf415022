// Measures the time from the start of the program to its first painted window. Qt loads this plugin into the real
// program:
//     QT_PLUGIN_PATH=build/run/plugins QT_QPA_GENERIC_PLUGINS=first_window build/run/bin/mivo
#include <QtGui/QGenericPlugin>
#include <QtWidgets>

#include <ctime>
#include <unistd.h>

namespace {

double secondsSinceStart()
{
    QFile stat("/proc/self/stat");
    if (!stat.open(QFile::ReadOnly))
        qFatal("no /proc/self/stat");
    // The program's name may contain spaces, so the fields are counted from the ")" after it.
    constexpr int startTimeField = 19;
    const auto fields = stat.readAll().split(')').last().simplified().split(' ');
    timespec now;
    clock_gettime(CLOCK_BOOTTIME, &now);
    return now.tv_sec + now.tv_nsec / 1e9 - fields[startTimeField].toDouble() / sysconf(_SC_CLK_TCK);
}

class FirstPaintReporter : public QObject
{
    bool eventFilter(QObject *object, QEvent *event) override
    {
        const auto *widget = qobject_cast<QWidget *>(object);
        if (event->type() == QEvent::Paint && widget && widget->isWindow())
            QTimer::singleShot(0, this, [] {
                qInfo("first window after %.0f ms", secondsSinceStart() * 1000);
                qApp->exit();
            });
        return false;
    }
};

} // namespace

class FirstPaintReporterPlugin : public QGenericPlugin
{
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "first_window.json")

public:
    QObject *create(const QString &, const QString &) override
    {
        auto *watch = new FirstPaintReporter;
        // Qt creates plugins before the application is complete, so the filter is installed in the event loop.
        QTimer::singleShot(0, watch, [watch] { qApp->installEventFilter(watch); });
        return watch;
    }
};

#include "first_window.moc"
