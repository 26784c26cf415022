#include "screens/cashier/receivables/receivable_actions.h"

#include "base/text/language.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QTest>

class ReceivableActionsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

private Q_SLOTS:
    void initTestCase() { setStorageFolder(temporaryFolder.path()); }

    void everyActionHasTextAndUniqueKey()
    {
        QStringList keys{"S"}; // the shortcut of the screen itself
        for (const auto &action : receivableActions()) {
            QVERIFY2(Language::hasText(action.caption), action.caption);
            const auto key = action.shortcut.toString();
            QVERIFY2(key.isEmpty() || !keys.contains(key), action.caption);
            keys << key;
        }
    }

    void actionsFollowSelection_data()
    {
        QTest::addColumn<QString>("sta");
        QTest::addColumn<bool>("openOnly");
        QTest::addColumn<QString>("auditTags"); // one letter per entry: audited or not
        QTest::addColumn<QString>("enabled");   // enabled actions that depend on the selection
        QTest::newRow("no entry selected") << "I" << true << ""
                                           << "ar_pay hexiao_lable ar_post folio_transfer folio_adjust";
        QTest::newRow("one unaudited entry") << "I" << true << "0"
                                             << "ar_pay hexiao_lable shenhe_lable ar_post folio_transfer folio_adjust";
        QTest::newRow("unaudited entry in the list of all entries") << "I" << false << "0"
                                                                    << "ar_pay shenhe_lable ar_post";
        QTest::newRow("one audited entry") << "I" << true << "1"
                                           << "ar_pay hexiao_lable ar_post folio_transfer ar_behind_entry folio_adjust";
        QTest::newRow("several audited entries") << "I" << true << "11"
                                                 << "ar_pay hexiao_lable ar_post folio_transfer folio_adjust";
        QTest::newRow("stopped account") << "O" << true << "10"
                                         << "shenhe_lable";
    }
    void actionsFollowSelection()
    {
        QFETCH(QString, sta);
        QFETCH(bool, openOnly);
        QFETCH(QString, auditTags);
        QFETCH(QString, enabled);
        ShownReceivable view;
        view.account.id = "801";
        view.account.sta = sta;
        view.areEntriesLoaded = true;
        view.onlyOpenEntries = openOnly;
        for (const auto tag : auditTags) {
            ArAccount entry;
            entry.auditTag = tag;
            view.selectedEntries << entry;
        }
        QStringList found;
        for (const auto &action : ::enabledActionCaptions(receivableActions(), view))
            if (QStringList{"ar_pay", "hexiao_lable", "shenhe_lable", "ar_post", "folio_transfer", "ar_behind_entry",
                            "folio_adjust"}
                    .contains(action))
                found << action;
        QCOMPARE(found.join(' '), enabled);
    }
};

QTEST_MAIN(ReceivableActionsTest)
#include "receivables.moc"
