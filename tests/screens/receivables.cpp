#include "screens/cashier/receivables/receivable_actions.h"

#include "base/text/language.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QTest>

class ReceivableActionsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;

private Q_SLOTS:
    void initTestCase() { setStorageFolder(folder.path()); }

    void everyActionHasItsTextAndKey()
    {
        QStringList keys{"S"};
        for (const auto &action : receivableActions()) {
            QVERIFY2(Language::hasText(action.caption), action.caption);
            const auto key = action.keys.toString();
            QVERIFY2(key.isEmpty() || !keys.contains(key), action.caption);
            keys << key;
        }
    }

    void actionsFollowSelection_data()
    {
        QTest::addColumn<QString>("sta");
        QTest::addColumn<bool>("openOnly");
        QTest::addColumn<QString>("chosen"); // one letter per entry: audited or not
        QTest::addColumn<QString>("usable"); // enabled actions that depend on the selection
        QTest::newRow("nothing") << "I" << true << ""
                                 << "ar_pay hexiao_lable ar_post folio_transfer folio_adjust";
        QTest::newRow("one to audit") << "I" << true << "0"
                                      << "ar_pay hexiao_lable shenhe_lable ar_post folio_transfer folio_adjust";
        QTest::newRow("among all entries") << "I" << false << "0"
                                           << "ar_pay shenhe_lable ar_post";
        QTest::newRow("one that is audited")
            << "I" << true << "1"
            << "ar_pay hexiao_lable ar_post folio_transfer ar_behind_entry folio_adjust";
        QTest::newRow("several that are audited") << "I" << true << "11"
                                                  << "ar_pay hexiao_lable ar_post folio_transfer folio_adjust";
        QTest::newRow("a stopped account") << "O" << true << "10"
                                           << "shenhe_lable";
    }
    void actionsFollowSelection()
    {
        QFETCH(QString, sta);
        QFETCH(bool, openOnly);
        QFETCH(QString, chosen);
        QFETCH(QString, usable);
        ReceivableView view;
        view.account.id = "801";
        view.account.sta = sta;
        view.isLoaded = true;
        view.onlyOpenEntries = openOnly;
        for (const auto tag : chosen) {
            ArAccount entry;
            entry.auditTag = tag;
            view.selectedEntries << entry;
        }
        QStringList found;
        for (const auto &action : ::enabledActions(receivableActions(), view))
            if (QStringList{"ar_pay", "hexiao_lable", "shenhe_lable", "ar_post", "folio_transfer", "ar_behind_entry",
                            "folio_adjust"}
                    .contains(action))
                found << action;
        QCOMPARE(found.join(' '), usable);
    }
};

QTEST_MAIN(ReceivableActionsTest)
#include "receivables.moc"
