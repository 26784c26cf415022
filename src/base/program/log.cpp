#include "base/program/log.h"

#include "base/date_utils.h"

#include <QCoreApplication>
#include <QDir>
#include <QMutex>

namespace {

QString logFolder;
constexpr int defaultRetentionDays = 7;
int retentionDays = defaultRetentionDays;
QtMessageHandler previousMessageHandler = nullptr;

void writeMessageToLog(QtMsgType type, const QMessageLogContext &context, const QString &message)
{
    static constexpr const char *levels[] = {"DEBUG", "WARN", "ERROR", "FATAL", "INFO"}; // indexed by QtMsgType
    const auto time = DateUtils::format(DateUtils::localTime(), QStringLiteral("M/D/YYYY JJ:NN:SS.QQQ"));
    const QString noPrefix;
    LogUtil::write(noPrefix, QStringLiteral("%1 [%2] %3 ").arg(time, levels[type], context.category) + message);
    // At startup, ./run prints a user name and a password. Info messages aren't printed, because these lines would
    // scroll out of sight.
    if (previousMessageHandler && type != QtInfoMsg)
        previousMessageHandler(type, context, message);
}

} // namespace

void LogUtil::start(const QString &storageFolder, int retentionDays)
{
    logFolder = storageFolder + QStringLiteral("/log");
    setRetentionDays(retentionDays);
    const auto replacedHandler = qInstallMessageHandler(writeMessageToLog);
    const bool isFirstStart = replacedHandler != writeMessageToLog; // tests start the log several times
    if (isFirstStart)
        previousMessageHandler = replacedHandler;
    qAddPostRoutine([] { qInstallMessageHandler(previousMessageHandler); }); // called when the application ends
}

void LogUtil::setRetentionDays(int days)
{
    const bool isValid = days >= 1 && days <= 10;
    retentionDays = isValid ? days : defaultRetentionDays;
}

// The log of 5 March 2024 is in the folder "202403/05".
void LogUtil::clean()
{
    const auto expiryTime = DateUtils::addDays(DateUtils::localTime(), -retentionDays);
    const auto expiryMonth = DateUtils::format(expiryTime, QStringLiteral("YYYYMM"));
    const auto expiryDay = DateUtils::format(expiryTime, QStringLiteral("DD"));
    const auto removeSubfolders = [](const QString &path, const std::function<bool(const QString &)> &isExpired) {
        const QDir parent(path);
        for (const auto &name : parent.entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks))
            if (isExpired(name))
                QDir(parent.filePath(name)).removeRecursively();
    };
    removeSubfolders(logFolder, [&](const QString &month) { return month < expiryMonth; });
    removeSubfolders(logFolder + u'/' + expiryMonth, [&](const QString &day) { return day <= expiryDay; });
}

void LogUtil::write(const QString &filePrefix, const QString &line)
{
    static QMutex mutex;
    const QMutexLocker locker(&mutex);
    if (logFolder.isEmpty())
        return;
    const auto dateAndHour = DateUtils::format(DateUtils::localTime(), QStringLiteral("YYYYMMDDJJ"));
    const auto month = dateAndHour.left(6), day = dateAndHour.mid(6, 2);
    const auto dayFolder = QStringLiteral("%1/%2/%3").arg(logFolder, month, day);
    QFile file(dayFolder + u'/' + filePrefix + dateAndHour + QStringLiteral(".log"));
    if (QDir().mkpath(dayFolder) && file.open(QFile::Append | QFile::Text))
        file.write(line.toUtf8() + '\n');
}

void SimpleLogger::traceLog(const QString &text) const
{
    const auto time = DateUtils::format(DateUtils::localTime(), QStringLiteral("YYYY-MM-DD JJ:NN:SS QQQ"));
    LogUtil::write(category + u'_', QStringLiteral("%1 [%2]").arg(time, category) + text);
}
