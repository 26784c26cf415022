#include "base/program/config.h"
#include "hotel/staff/session.h"
#include "hotel/staff/user_list.h"
#include "hotel/staff/user_rights.h"
#include "hotel/texts/screen_texts.h"
#include "hotel/workstation/emergency_plan.h"
#include "hotel/workstation/local_settings.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QtTest>

class UsersTest : public QObject
{
    Q_OBJECT

    static UserRole createRole(int id, const QString &code, const QString &isSys = "F", const QString &brands = {})
    {
        UserRole role;
        role.id = id;
        role.code = code;
        role.isSys = isSys;
        role.isHalt = "F";
        role.brands = brands;
        return role;
    }

private Q_SLOTS:
    void offeredRolesFollowBrand()
    {
        const QList<UserRole> roles{createRole(1, "A"), createRole(2, "AB"), createRole(3, "S", "T"),
                                    createRole(4, "B", "F", "LUX,PR")};
        const auto assignableCodes = [&](const char *assignedRoles, const char *brand) {
            QString text;
            for (const auto &role : rolesAvailableInHotel(roles, assignedRoles, brand))
                text += role.code + ' ';
            return text.trimmed();
        };
        QCOMPARE(assignableCodes("", "PR"), QString("A AB B"));
        QCOMPARE(assignableCodes("A,B", "PR"), QString("A B"));
        QCOMPARE(assignableCodes("", "INN"), QString("A AB"));
    }

    void unofferedRolesStayUnchanged()
    {
        const QList<UserRole> offered{createRole(1, "A"), createRole(2, "B"), createRole(3, "C")};
        const auto change = diffRoles("1,2,9", "2,3", offered);
        QCOMPARE(change.addedRoleIds, QStringList{"3"});
        QCOMPARE(change.removedRoleIds, QStringList{"1"});
        QVERIFY(diffRoles("1,9", "1,9", {}).isEmpty());
    }

    void checkedRightsAreCollected()
    {
        QList<UserAuthAllowDto> rights;
        for (const auto &[code, parent, isAllow] : {std::tuple("act!post", "act", true),
                                                    {"hidden!a", "gone", true},
                                                    {"act!void", "act", false},
                                                    {"rep!a", "rep", false},
                                                    {"hidden!b", "gone", false}}) {
            auto &right = rights.emplaceBack();
            right.userAuth.emplace().code = code;
            right.userAuth->parentCode = parent;
            right.isAllow = isAllow;
        }
        const QVariantList categories{QVariantMap{{"code", "act"}}, QVariantMap{{"code", "rep"}}};
        auto tree = buildRightsTree(rights, categories);
        QCOMPARE(tree.size(), 2);
        QCOMPARE(value(tree[0], "mark"), QVariant("indeterminate"));
        QCOMPARE(userRightCodesToSave(rights, tree, rights), QString("act!post,hidden!a"));

        auto reports = tree[1].toMap();
        auto right = reports["children"].toList()[0].toMap();
        right["mark"] = "checked";
        reports["children"] = QVariantList{right};
        tree[1] = reports;
        QCOMPARE(userRightCodesToSave(rights, tree, rights), QString("act!post,hidden!a,rep!a"));
        auto currentRights = rights;
        currentRights[0].isAllow = false; // changed by a colleague
        QCOMPARE(userRightCodesToSave(rights, tree, currentRights), QString("hidden!a,rep!a"));
    }

    // A match in a heading also finds the texts below it, in any language and case.
    void textSearchIncludesChildren()
    {
        const auto all = ScreenTexts::listTranslationRows();
        const auto finds = [&](const QString &typed, const char *key) {
            const auto found = ScreenTexts::find(all, typed);
            return found.size() < all.size() / 4 && std::any_of(found.begin(), found.end(), [&](const QVariant &text) {
                       return value(text, "name") == QVariant(key);
                   });
        };
        QVERIFY(finds("系统", "system") && finds("系统", "dateformat") && !finds("系统", "cleanName"));
        QVERIFY(finds("simplified chinese", "settings_zh_cn"));
    }

    void settingValuesAreValidated_data()
    {
        QTest::addColumn<QString>("key");
        QTest::addColumn<QString>("valid"); // separated by spaces
        QTest::addColumn<QString>("invalid");
        QTest::addColumn<bool>("isShareable");
        const auto addRow = [](const char *key, const char *valid, const char *invalid, bool isShareable) {
            QTest::newRow(key) << key << valid << invalid << isShareable;
        };
        addRow("fserver_print", "10.0.0.9 desk-2:20189 config F", "10.0.0.9:0 a|b http://a/ a:70000 10.0.0.9\n", true);
        addRow("fserver_fuzhu_screenWH", "1024,768", "1024 0,768 1024x768", true);
        addRow("log_max_time_to_live", "1 10", "0 11 x", true);
        const auto archive =
            EmergencyPlanUtil::getEmergency_treatment(UserManager::getHotelCode(), LoadConfig::isTrain);
        addRow(qPrintable(archive), "0 5 30", "4 31 -5", true);
        addRow("pos_ip_301", "10.0.0.9", "a/b", false);
        addRow("printer", "Desk-LaserJet", "", false);
        addRow("url", "", "http://elsewhere/", false);
    }
    void settingValuesAreValidated()
    {
        QFETCH(QString, key);
        QFETCH(QString, valid);
        QFETCH(QString, invalid);
        for (const auto &value : valid.split(' ', Qt::SkipEmptyParts)) {
            QVERIFY2(LocalSettings::isValidValue(key, value), qPrintable(value));
            QTEST(LocalSettings::isShareable(key, value), "isShareable");
        }
        for (const auto &value : invalid.split(' ', Qt::SkipEmptyParts))
            QVERIFY2(!LocalSettings::storeIfValid(key, value), qPrintable(value));
    }

    void unsetSettingsShowDefaults()
    {
        QTemporaryDir temporaryFolder;
        setStorageFolder(temporaryFolder.path());
        const auto shownValue = [](const char *key) {
            const auto setting = *LocalSettings::find(key);
            return setting.value + '|' + setting.given;
        };
        EncryptedLocalStoreUtil::setItem("log_max_time_to_live", "11");
        EncryptedLocalStoreUtil::setItem("fserver_scan", "http://old/");
        QCOMPARE(shownValue("log_max_time_to_live"), QString("|7")); // the limit that the log really uses
        QCOMPARE(shownValue("fserver_scan"), QString("http://old/|config"));
        QVERIFY(LocalSettings::storeIfValid("fserver_scan", ""));
        QCOMPARE(shownValue("fserver_scan"), QString("|config"));
    }
};

QTEST_GUILESS_MAIN(UsersTest)
#include "users.moc"
