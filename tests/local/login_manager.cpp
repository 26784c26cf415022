#include "local/login_manager.h"

#include <QTest>

class TestLoginManager : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void readsALine_data()
    {
        QTest::addColumn<QString>("line");
        QTest::addColumn<bool>("isAuto");
        QTest::addColumn<QString>("again");
        QTest::newRow("nothing") << "" << false << "-t=0 -s=0";
        QTest::newRow("all") << "-h=https://a:81/b -i=H1 -t=y -u=lin -p=Pw -c=3 -s=1 -d=9 -e=Lake House" << true
                             << "-h=https://a:81/b/ -i=H1 -u=LIN -c=3 -t=1 -s=1 -d=9 -e=Lake";
        QTest::newRow("an empty password counts") << "-u=lin  -p=" << true << "-u=LIN -t=0 -s=0";
        QTest::newRow("no password") << "-u=lin" << false << "-u=LIN -t=0 -s=0";
        QTest::newRow("unknown words") << "-H=x \t-i=H1 file -t=yes -c=2.9 -s=abc" << false << "-c=2 -t=0 -s=0";
    }
    void readsALine()
    {
        QFETCH(QString, line);
        LoginManager manager;
        manager.loadInfos(line);
        QTEST(manager.isAuto, "isAuto");
        QTEST(manager.toString(), "again");
    }
};

QTEST_GUILESS_MAIN(TestLoginManager)
#include "login_manager.moc"
