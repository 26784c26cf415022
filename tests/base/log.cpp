#include "base/program/log.h"

#include "base/date_utils.h"

#include <QDirIterator>
#include <QLoggingCategory>
#include <QTemporaryDir>
#include <QTest>

Q_LOGGING_CATEGORY(frontDeskLog, "desk.front")

class LogTest : public QObject
{
    Q_OBJECT

    // Returns the lines of all log files of a kind, each after its file's path.
    static QString readLogLines(const QString &folder, const QString &kind)
    {
        QString text;
        for (QDirIterator files(folder, {kind + "??????????.log"}, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext();) {
            QFile file(files.next());
            if (file.open(QFile::ReadOnly))
                text += QDir(folder).relativeFilePath(file.fileName()) + ' ' + file.readAll();
        }
        return text;
    }

private Q_SLOTS:
    void logRotatesHourly()
    {
        QTemporaryDir folder;
        LogUtil::start(folder.path(), 7);
        qCWarning(frontDeskLog, "Room 101 is taken");
        qCInfo(frontDeskLog).noquote() << "早班";
        SimpleLogger("EditBuyCardPayWnd").traceLog("paid");
        const auto log = readLogLines(folder.path(), "");
        const QRegularExpression lines(R"(^log/(\d{6})/(\d\d)/\1\2\d\d\.log \d+/\d+/\d{4} [\d:]{8}\.\d{3} \[WARN\] )"
                                       R"(desk\.front Room 101 is taken\n.* \[INFO\] desk\.front 早班\n$)");
        QVERIFY2(lines.match(log).hasMatch(), qPrintable(log));
        const auto screenLog = readLogLines(folder.path(), "EditBuyCardPayWnd_");
        QVERIFY2(
            screenLog.contains(QRegularExpression(R"(\d{4}-\d\d-\d\d [\d:]{8} \d{3} \[EditBuyCardPayWnd\]paid\n$)")),
            qPrintable(screenLog));
    }

    void oldLogFoldersAreDeleted_data()
    {
        QTest::addColumn<int>("retentionDays");
        QTest::addColumn<int>("remainingDays");
        QTest::addRow("3 days") << 3 << 3;
        QTest::addRow("1 day") << 1 << 1;
        QTest::addRow("0 is replaced by 7") << 0 << 7;
        QTest::addRow("11 is replaced by 7") << 11 << 7;
    }
    void oldLogFoldersAreDeleted()
    {
        QFETCH(int, retentionDays);
        QTemporaryDir folder;
        LogUtil::start(folder.path(), retentionDays);
        LogUtil::clean();
        const auto dayFolder = [&](int ago) {
            return folder.filePath(DateUtils::format(DateUtils::addDays(DateUtils::today(), -ago), "log/YYYYMM/DD"));
        };
        for (int ago = 0; ago < 50; ++ago)
            QVERIFY(QDir().mkpath(dayFolder(ago) + "/deep"));
        QVERIFY(QDir().mkpath(folder.filePath("log/other")));
        LogUtil::clean();
        int remainingDays = 0;
        while (QFile::exists(dayFolder(remainingDays)))
            ++remainingDays;
        QTEST(remainingDays, "remainingDays");
        QVERIFY(!QFile::exists(dayFolder(49)));
        QVERIFY(QFile::exists(folder.filePath("log/other")));
    }
};

QTEST_GUILESS_MAIN(LogTest)
#include "log.moc"
