#include "peers/open_hotel.h"

#include "base/date_utils.h"
#include "hotel/staff/session.h"
#include "screens/reports/param_dialog.h"

#include <QApplication>
#include <QPushButton>
#include <QTemporaryDir>

// What each dialog hands to its report when nobody changes anything.
class ReportDialogsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    QWidget window;

    static QString written(const QVariant &value)
    {
        if (!value.isValid())
            return "none";
        if (value.typeId() != QMetaType::QDateTime)
            return value.typeId() == QMetaType::QString ? '\'' + value.toString() + '\'' : value.toString();
        const auto date = value.toDateTime();
        const int fromToday = int(QDate::currentDate().daysTo(date.date()));
        if (std::abs(fromToday) < 2) // by the workstation's clock, or the server's
            return "today" + (fromToday ? QString::number(fromToday) : QString());
        return date.toString(date.time() == QTime(0, 0) ? "yyyy-MM-dd" : "yyyy-MM-dd hh:mm");
    }
    // Nothing for a dialog that asks for more.
    QString answerOf(const QString &name, const ReportParams &data = {})
    {
        const auto spec = ReportDialogRegistry::lookup(name, data);
        if (!spec)
            return "unknown";
        std::optional<QVariantMap> answer;
        askParams(*spec, {this, [&](const QVariantMap &values) { answer = values; }});
        for (auto *button : window.findChildren<QPushButton *>())
            if (button->isDefault() && button->isVisible()) {
                button->click();
                break;
            }
        QTest::qWaitFor([&] { return answer.has_value(); }, 500);
        Popup::closeAll();
        QStringList texts;
        if (answer)
            for (auto i = answer->begin(); i != answer->end(); ++i)
                texts << i.key() + '=' + written(*i);
        return texts.join(' ');
    }

private Q_SLOTS:
    void initTestCase()
    {
        QVERIFY(hotel = openHotel(folder.path()));
        window.resize(1024, 768);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        UserManager::setBizDate(QDate(2024, 3, 13).startOfDay(), "2024-03-13 00:00:00"); // a Wednesday
    }

    void dump()
    {
        for (const auto &name : ReportDialogRegistry::names())
            qInfo().noquote() << name << "|" << answerOf(name);
    }
};

QTEST_MAIN(ReportDialogsTest)
#include "report_dialogs.moc"
