#include "local/login_manager.h"
#include "base/program/process.h"

#include "local/store/database.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QTest>

class LoginManagerTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void commandLineIsParsed_data()
    {
        QTest::addColumn<QString>("line");
        QTest::addColumn<bool>("isAuto");
        QTest::addColumn<QString>("normalizedLine");
        QTest::newRow("no arguments") << "" << false << "-t=0 -s=0";
        QTest::newRow("all arguments") << "-h=https://a:81/b -i=H1 -t=y -u=lin -p=Pw -c=3 -s=1 -d=9 -e=Lake House"
                                       << true << "-h=https://a:81/b/ -i=H1 -u=LIN -c=3 -t=1 -s=1 -d=9 -e=Lake";
        QTest::newRow("empty password logs in automatically") << "-u=lin  -p=" << true << "-u=LIN -t=0 -s=0";
        QTest::newRow("no password") << "-u=lin" << false << "-u=LIN -t=0 -s=0";
        QTest::newRow("unknown and invalid arguments")
            << "-H=x \t-i=H1 file -t=yes -c=2.9 -s=abc" << false << "-c=2 -t=0 -s=0";
    }
    void commandLineIsParsed()
    {
        QFETCH(QString, line);
        LoginManager manager;
        manager.loadInfos(line);
        QTEST(manager.isAuto, "isAuto");
        QTEST(manager.toString(), "normalizedLine");
    }

    void deletedCurrentHotelIsNotReplaced()
    {
        using namespace EncryptedLocalStoreUtil;
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        for (const auto *code : {"H1", "H2"})
            Database::of<RegisterHotel>().insert(
                RecordType::of<RegisterHotel>(),
                std::make_unique<RegisterHotel>(RegisterHotel{{}, 1, code, code}).get());
        QCOMPARE(selectedHotelCode(), QString("H2")); // no current hotel is stored
        setItem(HOTEL_OR_GROUP_CODE, "");             // the current hotel was deleted
        QCOMPARE(selectedHotelCode(), QString());
        LoginManager::getInstance().loadInfos("-i=H1 -u=lin -p=");
        QCOMPARE(selectedHotelCode(), QString("H1"));
        setItem(HOTEL_OR_GROUP_CODE, "H2");
        LoginManager::getInstance().switchToManualLogin();
        QCOMPARE(selectedHotelCode(), QString("H2"));
    }

    // Every user of the machine can read the process list.
    void passwordIsNotInProcessArguments()
    {
        char program[] = "mivo", passwordArgument[] = "-p=secret", allArguments[] = "-i=H1 -p=secret -c=1";
        char *arguments[] = {program, passwordArgument, allArguments};
        QCOMPARE(readArgumentsThenErasePasswords(3, arguments), "-p=secret -i=H1 -p=secret -c=1");
        QCOMPARE(QByteArray(passwordArgument), "-p=******");
        QCOMPARE(QByteArray(allArguments), "-i=H1 -p=****** -c=1");
    }
};

QTEST_GUILESS_MAIN(LoginManagerTest)
#include "login_manager.moc"
