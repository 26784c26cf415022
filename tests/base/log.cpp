#include "base/program/log.h"

#include "base/date_utils.h"

#include <QDirIterator>
#include <QLoggingCategory>
#include <QTemporaryDir>
#include <QTest>

Q_LOGGING_CATEGORY(frontDesk, "desk.front")

class LogTest : public QObject
{
    Q_OBJECT

    // Returns the lines of all log files of a kind, each after its file's path.
    static QString writtenLines(const QString &folder, const QString &kind)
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
        qCWarning(frontDesk, "Room 101 is taken");
        qCInfo(frontDesk).noquote() << "早班";
        SimpleLogger("EditBuyCardPayWnd").traceLog("paid");
        const auto log = writtenLines(folder.path(), "");
        const QRegularExpression lines(R"(^log/(\d{6})/(\d\d)/\1\2\d\d\.log \d+/\d+/\d{4} [\d:]{8}\.\d{3} \[WARN\] )"
                                       R"(desk\.front Room 101 is taken\n.* \[INFO\] desk\.front 早班\n$)");
        QVERIFY2(lines.match(log).hasMatch(), qPrintable(log));
        const auto own = writtenLines(folder.path(), "EditBuyCardPayWnd_");
        QVERIFY2(own.contains(QRegularExpression(R"(\d{4}-\d\d-\d\d [\d:]{8} \d{3} \[EditBuyCardPayWnd\]paid\n$)")),
                 qPrintable(own));
    }

    void deletesOldDays_data()
    {
        QTest::addColumn<int>("days");
        QTest::addColumn<int>("kept");
        QTest::addRow("3") << 3 << 3;
        QTest::addRow("1") << 1 << 1;
        QTest::addRow("none") << 0 << 7;
        QTest::addRow("11") << 11 << 7;
    }
    void deletesOldDays()
    {
        QFETCH(int, days);
        QTemporaryDir folder;
        LogUtil::start(folder.path(), days);
        LogUtil::clean();
        const auto dayFolder = [&](int ago) {
            return folder.filePath(DateUtils::format(DateUtils::addDays(DateUtils::today(), -ago), "log/YYYYMM/DD"));
        };
        for (int ago = 0; ago < 50; ++ago)
            QVERIFY(QDir().mkpath(dayFolder(ago) + "/deep"));
        QVERIFY(QDir().mkpath(folder.filePath("log/own")));
        LogUtil::clean();
        int kept = 0;
        while (QFile::exists(dayFolder(kept)))
            ++kept;
        QTEST(kept, "kept");
        QVERIFY(!QFile::exists(dayFolder(49)));
        QVERIFY(QFile::exists(folder.filePath("log/own")));
    }
};

QTEST_GUILESS_MAIN(LogTest)
#include "log.moc"
