/*
 * Checks the list of recently opened and unfinished forms that TrayManager keeps for the logged-in
 * user. Most tests add items and compare the labels of trayStack(), latest first. Several managers
 * share one temporary storage folder, which lets a test imitate a restart or a second process. The
 * login is global state in UserManager, and it decides which list a manager shows.
 */
#include "app/window/tray.h"

#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "local/store/storage.h"

#include <QDirIterator>
#include <QTemporaryDir>
#include <QTest>

class TrayTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

    // Clears the previous login before setting the token and the reply, so that nothing of the
    // former user or hotel remains.
    static void logIn(const QString &user, int hotel = 9)
    {
        UserDto answer;
        answer.user.emplace().code = user;
        answer.hotel.emplace().id = hotel;
        answer.hotelGroup.emplace().id = 2;
        UserManager::clearUserManager();
        UserManager::setToken("t");
        UserManager::setLoginReply(answer);
    }
    static TrayData makeItem(Num id, const QString &label) { return {.id = id, .label = label, .isSaved = false}; }
    static TrayData makeSavedItem(Num id, const QString &label) { return {.id = id, .label = label, .isSaved = true}; }
    static QString joinItemLabels(TrayManager &tray)
    {
        QStringList joinedLabels;
        for (const auto &item : tray.trayStack())
            joinedLabels << item.label;
        return joinedLabels.join(' ');
    }

private Q_SLOTS:
    // Must run before the first TrayManager is created, so that the tests work in the temporary
    // folder.
    void initTestCase() { setStorageFolder(temporaryFolder.path()); }
    void init()
    {
        logIn("AMY");
        // Empties only the tray of AMY at hotel 9. A test that logs in as somebody else has to
        // allow for items left there earlier.
        TrayManager().removeAllTray();
    }

    void recordIsListedOnceLatestFirst()
    {
        TrayManager tray;
        for (int id : {1, 2, 3})
            tray.addTray(makeItem(id, QString::number(id)));
        // An id that is already listed is replaced and moves to the front: "3 2 1" becomes "1b 3
        // 2".
        tray.addTray(makeItem(1, "1b"));
        QCOMPARE(joinItemLabels(tray), "1b 3 2");
        QCOMPARE(tray.removeTray(3)->label, "3");
        // Removing an unknown or null id returns an empty result and leaves the list alone.
        QVERIFY(!tray.removeTray(3));
        QVERIFY(!tray.removeTray({}));
        QCOMPARE(joinItemLabels(tray), "1b 2");
    }

    void unsavedWorkStaysUntilSavedOrDiscarded()
    {
        FMasterDto stay;
        stay.masterGuest.name = "Anna Lindqvist";
        stay.masterBase.creditNo = "4000123412341234";
        stay.masterLiveList = {stay.cloneEx()};
        auto unsaved = makeItem(stay.localId(), "1208");
        unsaved.data = QVariant::fromValue(stay);
        unsaved.currentStep = "masterStep3";
        {
            TrayManager tray;
            tray.addTray(unsaved);
            tray.addTray(makeItem(2, "new"));
            tray.addTray(makeSavedItem(3, "unchanged"));
            // Replaces the unsaved item 2 with a saved one. Saved items don't outlast the restart,
            // so only "1208" is left.
            tray.addTray(makeSavedItem(2, "saved since"));
            QVERIFY(tray.hasUnsavedItems());
        }
        TrayManager afterRestart;
        QCOMPARE(joinItemLabels(afterRestart), "1208");
        QVERIFY(afterRestart.trayStack()[0] == unsaved);
        QVERIFY(afterRestart.retrieveTray(unsaved.id).value<FMasterDto>() == stay);

        // Hidden files and subfolders are included, so that no stored file escapes the search for
        // the guest's surname and card number.
        QDirIterator files(temporaryFolder.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            QFile file(files.next());
            QVERIFY(file.open(QFile::ReadOnly));
            const auto content = file.readAll();
            QVERIFY2(!content.contains("4000123412341234") && !content.contains("Lindqvist"),
                     qPrintable(file.fileName()));
        }

        afterRestart.removeTray(unsaved.id);
        QVERIFY(!afterRestart.hasUnsavedItems());
        // A further manager proves that the removal was stored too. It is made on the heap because
        // joinItemLabels takes a non-const reference, which can't bind to a temporary.
        QCOMPARE(joinItemLabels(*std::make_unique<TrayManager>()), "");
    }

    void changesByOtherProcessAreShown()
    {
        // Both managers exist before the changes, so each must notice what the other has stored
        // since.
        TrayManager thisTray, otherTray;
        thisTray.addTray(makeItem(1, "1"));
        thisTray.addTray(makeItem(2, "2"));
        QCOMPARE(joinItemLabels(otherTray), "2 1");
        otherTray.removeTray(1);
        otherTray.addTray(makeItem(3, "3"));
        QCOMPARE(joinItemLabels(thisTray), "3 2");
        QVERIFY(!thisTray.removeTray(1));
    }

    void oldViewedStaysAreRemoved()
    {
        TrayManager tray;
        // The id lies outside 1 to 105, so no later item replaces this one. Though it is the
        // oldest, the limit of 20 must not remove it; of the saved items, 86 to 105 remain.
        tray.addTray(makeItem(1000, "unsaved"));
        for (int id = 1; id <= 105; ++id)
            tray.addTray(makeSavedItem(id, QString::number(id)));
        QCOMPARE(tray.trayStack().size(), 20 + 1); // the latest viewed stays, and the unsaved one
        QCOMPARE(tray.trayStack().first().label, "105");
        QVERIFY(tray.hasUnsavedItems());
    }

    void trayIsSeparatePerUserAndHotel()
    {
        TrayManager tray;
        // The same id is used for both users, so a shared list would show up as a replaced item.
        // The manager also stays the same, so it must follow each change of login.
        tray.addTray(makeItem(1, "amy's"));
        logIn("BOB");
        QCOMPARE(joinItemLabels(tray), "");
        tray.addTray(makeItem(1, "bob's"));
        logIn("AMY", 10);
        QCOMPARE(joinItemLabels(tray), "");
        UserManager::clearUserManager();
        // With nobody logged in, the tray must count as empty.
        QVERIFY(!tray.hasUnsavedItems());
        logIn("AMY");
        QCOMPARE(joinItemLabels(tray), "amy's");
        logIn("BOB");
        QCOMPARE(joinItemLabels(tray), "bob's");
    }
};

QTEST_MAIN(TrayTest)
#include "tray.moc"
