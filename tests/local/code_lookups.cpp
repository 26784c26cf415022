#include "code_fixtures.h"

#include "base/class_util.h"
#include "local/codes/code_help.h"
#include "local/codes/code_lists.h"
#include "local/codes/pay_ways.h"
#include "local/codes/payment_kind.h"
#include "local/codes/work_sheet.h"
#include "local/options.h"
#include "local/store/key_value_store.h"
#include "local/store/sql_helper.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QTest>

using namespace LocalDBUtil;

class CodeLookupsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

    void addOption(const QString &catalog, const QString &item, const QString &value,
                   const QVariantMap &extraFields = {})
    {
        QVariantMap fields{{"catalog", catalog}, {"item", item}, {"setValue", value}};
        fields.insert(extraFields);
        insertCodeRow<SysOption>(fields);
    }
    // The digits of `tag` stand for cash, bank card, pre-authorisation, and cheque or transfer.
    void addPaymentCode(const QString &code, const QString &tag, const QVariantMap &extraFields = {})
    {
        QVariantMap fields{{"code", code}, {"codeTag", tag}, {"arrangeCode", "98"}, {"categoryCode", "C"}};
        fields.insert(extraFields);
        insertCodeRow<CodeTransaction>(fields);
    }
    static QString formatCodeOrDash(const std::optional<CodeTransaction> &code) { return code ? code->code : "-"; }
    // Formats payment methods for a comparison, such as "C(9001:9001/9002/-)". C is a category, and 9001 is a method in
    // it. The codes after the colon are for payments before the arrival, during the stay and at the check-out.
    static QString formatPayWays(const QList<PayWay> &ways)
    {
        QStringList entries;
        for (const auto &way : ways) {
            QString entry = way.code;
            if (way.preTa || way.outTa)
                entry += ':' + formatCodeOrDash(way.preTa) + '/' + formatCodeOrDash(way.inTa) + '/' +
                         formatCodeOrDash(way.outTa);
            if (!way.children.isEmpty())
                entry += '(' + formatPayWays(way.children) + ')';
            entries.append(entry);
        }
        return entries.join(' ');
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        Service::hotelIdsProvider = [] { return HotelIds(1, 1); };
    }
    void init()
    {
        clearCodeTables();
        getLoggedInUser = [] { return LoggedInUser{"ANN"}; };
    }

    void haltedAndOtherHotelsOptionsAreIgnored()
    {
        addOption("reserve", "simple", " T ");
        addOption("reserve", "halted", "T", {{"isHalt", "T"}});
        addOption("reserve", "empty", "");
        addOption("reserve", "elsewhere", "T", {{"hotelId", 2}});
        struct
        {
            const char *item;
            QString storedValue, activeValue, trimmedValue;
        } cases[]{{"simple", " T ", " T ", "T"},
                  {"halted", "T", "", "no"},
                  {"empty", "", "", "no"},
                  {"missing", {}, "", "no"},
                  {"elsewhere", {}, "", "no"}};
        for (const auto &[item, storedValue, activeValue, trimmedValue] : cases) {
            const QString found = SysOptionUtil::getSysOptionByCatalogItem("reserve", item);
            QCOMPARE(found, storedValue);
            QCOMPARE(found.isNull(), storedValue.isNull());
            QCOMPARE(LocalDBUtil::getSysOptionByCatalogItem("reserve", item), activeValue);
            QCOMPARE(SysOptionUtil::getStringSysOptionByCatalogAndItem("reserve", item, "no"), trimmedValue);
        }
        QCOMPARE(LocalDBUtil::getSysOptionByCatalogItem("reserve", "elsewhere", {1, 2}), QString("T"));
        QCOMPARE(SysOptionUtil::getSysOptionsByCatalog("reserve").size(), 3);
        addOption("reserve", "group", "of the group", {{"hotelId", 0}});
        addOption("reserve", "simple", "of the group", {{"hotelId", 0}});
        QCOMPARE(LocalDBUtil::getSysOptionByCatalogItem("reserve", "group"), QString("of the group"));
        QCOMPARE(LocalDBUtil::getSysOptionByCatalogItem("reserve", "simple"), QString(" T "));

        const auto printer = [] { return SysOptionUtil::workstationOrHotelDeviceSetting("fserver_print", "shipped"); };
        QCOMPARE(printer(), QString("shipped"));
        addOption("interface", "fserver_print", "hotel");
        EncryptedLocalStoreUtil::setItem("fserver_print", "config");
        QCOMPARE(printer(), QString("hotel"));
        EncryptedLocalStoreUtil::setItem("fserver_print", "own");
        QCOMPARE(printer(), QString("own"));
    }

    void scanPaymentCodesAreFound()
    {
        QVERIFY(!ScanPayUtils::isScanPay(""));
        addOption("scanpay", "alipay_pay_code", "9100");
        addOption("scanpay", "alipay_pay_platForm", "");
        addOption("scanpay", "remark_editable", "T");
        addOption("scanpay", "card_account_pay_code", "9200");
        QCOMPARE(ScanPayUtils::getScanPayCodes(), QStringList("9100"));
        QVERIFY(!ScanPayUtils::isScanPay(""));
        QVERIFY(ScanPayUtils::isAlipayPayCode("9100"));
        addOption("scanpay", "union_pay_code", "9300");
        addOption("scanpay", "union_pay_platForm", "9301");
        addOption("scanpay", "wx_pay_code", "9400");
        addOption("scanpay", "wx_pay_platForm", "9401");
        for (const auto &[code, channel] : {std::pair("9100", "ALIPAY"),
                                            {"9300", "UNIONPAY"},
                                            {"9301", "UNIONPAY"},
                                            {"9400", "WEIXIN"},
                                            {"9401", "WEIXIN"},
                                            {"9500", ""}})
            QCOMPARE(ScanPayUtils::providerForTransactionCode(code), channel);
    }

    void codeListsSkipHaltedCodes()
    {
        insertCodeRow<CodeBase>({{"parentCode", "sex"}, {"code", "2"}, {"descript", "女"}, {"listOrder", 2}});
        insertCodeRow<CodeBase>(
            {{"parentCode", "sex"}, {"code", "1"}, {"descript", "男"}, {"flag", "m"}, {"listOrder", 1}});
        insertCodeRow<CodeBase>({{"parentCode", "sex"}, {"code", "3"}, {"isHalt", "T"}});
        QCOMPARE(getCodeBaseByParentCode("sex").size(), 2);
        QCOMPARE(getCodeBaseByParentCode("sex")[0].code, QString("1"));
        QCOMPARE(getCodeBaseByParentCodeAndFileSql("sex", "and flag = 'm'").size(), 1);
        QCOMPARE(getCodeBaseByParentCodeKeyCode("sex", "2"), QString("女"));
        QCOMPARE(getCodeBaseByParentCodeKeyCode("sex", "3"), QString(""));

        insertCodeRow<CodeArticle>({{"code", "A1"}, {"descript", "Ann's tea"}, {"taCode", "10"}});
        insertCodeRow<CodeArticle>({{"code", "A2"}, {"descript", "Coffee"}, {"taCode", "20"}});
        QCOMPARE(getCodeArticleFuzzyQuery("", "n's T").size(), 1);
        QCOMPARE(getCodeArticleFuzzyQuery("20").value(0).code, QString("A2"));
        QCOMPARE(getCodeArticleFuzzyQuery().size(), 2);

        QCOMPARE(getCashierByCode("9"), QString("error"));
        QCOMPARE(getCashierDes("9"), QString("9"));
        QVERIFY(!execSqlScript("no such").isValid());
        QCOMPARE(execSqlScript("1 + 2").toInt(), 3);
    }

    void defaultPaymentCodesAreFound()
    {
        QCOMPARE(getRMBWayItem("In"), QString("A"));
        addOption("account", "check_default_in_code", "9009");
        QCOMPARE(getRMBWayItem("In"), QString("9009"));
        addPaymentCode("9002", "2000");
        QCOMPARE(getRMBWayItem("In"), QString("9002"));
        insertCodeRow<CodeBase>({{"parentCode", "payment_category"}, {"code", "CASH"}, {"flag", "A"}});
        QCOMPARE(getRMBWayItem("In"), QString("CASH"));
        QCOMPARE(getCreditWayItem(), QString(""));
        addPaymentCode("9050", "0050");
        QCOMPARE(getCreditWayItem(), QString("9050"));
    }

    void chargeAndPaymentCodesAreSeparated()
    {
        addPaymentCode("9000", "", {{"appScope", "FA"}, {"catPosting", "LCV"}});
        addPaymentCode("9001", "0050", {{"appScope", "A"}, {"isShow", "F"}});
        addPaymentCode("1000", "", {{"arrangeCode", "1099"}, {"appScope", "FP"}, {"catPosting", "RM"}});
        addPaymentCode("1001", "", {{"arrangeCode", "9"}});
        QCOMPARE(getCodeTransactionCharge().size(), 1);
        QCOMPARE(getCodeTransactionCharge({.scope = "p"}).size(), 1);
        QCOMPARE(getCodeTransactionCharge({.scope = "A"}).size(), 0);
        QCOMPARE(getCodeTransactionPay({.includesHidden = true}).size(), 2);
        QCOMPARE(getCodeTransactionFilterPay({.includesMemberCards = false}).size(), 0);
        QCOMPARE(getCodeTransactionFilterPay({.visibility = PaymentCodeFilter::Hidden}).size(), 1);

        insertCodeRow<CodeBase>({{"parentCode", "posting_category"}, {"code", "RM"}});
        insertCodeRow<CodeBase>({{"parentCode", "payment_category"}, {"code", "C"}});
        insertCodeRow<CodeBase>({{"parentCode", "revenue_category"}, {"code", "C"}});
        QCOMPARE(formatPayWays(getCodeTransactionChargeOfCategory()), "RM(1000) C(9000 9001)");
        QCOMPARE(formatPayWays(getChargeTree("10")), "C(1000:1000/1000/1000 1001:1001/1001/1001)");
        QCOMPARE(formatPayWays(getChargeTree("9")), "");
    }

    // Cash can have different codes before the arrival, during the stay and at the check-out. If a stage has no code,
    // it gets that of another stage. But it never gets the code for the check-out, because that may be for refunds
    // only.
    void cashCodeDependsOnStageOfStay()
    {
        insertCodeRow<CodeBase>({{"parentCode", "payment_category"}, {"code", "A"}, {"flag", "A"}});
        addPaymentCode("9003", "3000");
        QCOMPARE(formatPayWays(getPayWay2()), "A:-/-/9003");
        addPaymentCode("9002", "2000");
        QCOMPARE(formatPayWays(getPayWay2()), "A:9002/9002/9003");
    }

    void paymentCodesFormTree()
    {
        for (const auto *flag : {"A", "C", "J"})
            insertCodeRow<CodeBase>(
                {{"parentCode", "payment_category"}, {"code", flag}, {"flag", *flag == 'C' ? "" : flag}});
        addPaymentCode("9001", "2000", {{"catBal", "F"}}); // cash during the stay
        addPaymentCode("9010", "0400", {{"catBal", "F"}});
        addPaymentCode("9050", "0050", {{"extraCategroy1", "9010"}, {"catDept", "T"}});
        addPaymentCode("9051", "0050", {{"extraCategroy1", "9001"}});
        addPaymentCode("9066", "0660");
        addPaymentCode("9070", "0000", {{"catPosting", "TA"}});
        addPaymentCode("9080", "", {{"catPosting", "RCV"}, {"catBal", "T"}});

        // Cash has a single code (9001), which is used at every stage of the stay. A pre-authorisation (9050) reserves
        // an amount on a bank card. During the stay, it is completed with the code of this card (9010).
        const QString cash = "A:9001/9001/9001 ", card = "9010:9010/9010/9010", auth = " 9050:9050/9010/-";
        QCOMPARE(formatPayWays(getPayWay2()), cash + "C(9001:9001/9001/9001 " + card + auth + " 9051:9051/9051/-)");
        QCOMPARE(formatPayWays(getPayWay2({.includesOrdinaryPayments = false})), "C(" + auth.trimmed() + ')');
        QCOMPARE(formatPayWays(getPayWay2({.includesPreAuthorisations = false, .includesReceivables = true})),
                 cash + "C(9001:9001/9001/9001 " + card + " 9070:9070/9070/9070) J:9070/9070/9070");
        QCOMPARE(formatPayWays(getPayWay()), QString(":9001/9001/9001 :9010/9010/9010 :9051/9051/-"));
        QCOMPARE(formatPayWays(getPayWay({.includesPreAuthorisations = false,
                                          .includesMemberPayments = true,
                                          .includesOrdinaryPayments = false})),
                 QString(":9080/9080/-"));

        QCOMPARE(formatPayWays(getPayWayByOneLevel("905")), QString("9050:9050/9050/9050 9051:9051/9051/9051"));
        QVERIFY(!formatPayWays(getPayWayByOneLevel()).contains("9070"));

        // A search keeps the caller's filter, also if nothing matches.
        const PaymentFilter balance{
            .includesPreAuthorisations = false, .includesMemberPayments = true, .excludesCheckoutOnlyPayments = true};
        QCOMPARE(formatPayWays(getPayWay3("1", balance)), "9001:9001/9001/9001 " + card);
        QCOMPARE(formatPayWays(getPayWay3("none", balance)), formatPayWays(getPayWay2(balance)));
        QVERIFY(!formatPayWays(getPayWay2(balance)).contains("9080"));

        QVERIFY(formatPayWays(getPayWay2({.includesMemberPayments = true})).contains("9080"));
        addOption("system", "vip_system_isAvailable", "F");
        QVERIFY(!formatPayWays(getPayWay2({.includesMemberPayments = true})).contains("9080"));

        QVERIFY(!formatPayWays(getPayWay2({.includesTerminalPayments = true})).contains("9066"));
        addOption("interface", "use_fypos", "T");
        QVERIFY(formatPayWays(getPayWay2({.includesTerminalPayments = true})).contains("9066"));

        // The hotel can reserve a payment code for certain users. A code for JOANNE isn't offered to ANN, not even if
        // she types it.
        addOption("account", "payTaCodeControl", "{9010:JOANNE/BOB},{9051:BOB_ANN},{9050},9001:BOB,{9001:BOB:ANN}");
        QVERIFY(!formatPayWays(getPayWay2()).contains("9010:"));
        QVERIFY(!formatPayWays(getPayWay3("9010")).contains("9010:"));
        QVERIFY(!formatPayWays(getPayWay()).contains("9010"));
        QVERIFY(formatPayWays(getPayWay2()).contains("9051:"));
        QVERIFY(formatPayWays(getPayWay2()).contains("(9001:"));

        // The letter "a" finds the category of cash, and also a payment code that contains this letter.
        addPaymentCode("90A1", "");
        QCOMPARE(formatPayWays(suggestPayWays("a")), cash + "90A1:90A1/90A1/90A1");
        QCOMPARE(formatPayWays(suggestPayWays({})), formatPayWays(getPayWay2()));
    }

    void codeLookupReturnsListAndDescriptions()
    {
        insertCodeRow<CodeBase>({{"parentCode", "room_feature"}, {"code", "sea"}, {"descript", "Sea_view"}});
        insertCodeRow<CodeBase>({{"parentCode", "x"}, {"code", "it's"}, {"descript", "Title"}});
        insertCodeRow<CodeBase>({{"parentCode", "it's"}, {"code", "B"}, {"descript", "Of B"}});
        const auto insertList = [&](const QString &sql) { return insertCodeRow<SysListMeta>({{"sqlDefine", sql}}); };
        const QString hotelCondition = " and hotel_group_id = #HOTEL_GROUP_ID# and hotel_id = #HOTEL_ID# and 1=1";
        insertCodeRow<SysHelp>(
            {{"code", "feature"},
             {"descript", "Features"},
             {"helpDefine",
              insertList("select code from code_base where parent_code = 'room_feature'" + hotelCondition)},
             {"translateSql", "select descript from code_base where code in (#TRANSLATE_CODE#)"}});
        insertCodeRow<SysHelp>(
            {{"code", "codebase_help"},
             {"helpDefine", insertList("select code from code_base where parent_code = #CODE#" + hotelCondition)}});
        insertCodeRow<SysHelp>({{"code", "window"}, {"helpType", "win"}, {"helpDefine", "GuestWnd"}});

        QCOMPARE(getFindCodeHelpByHelpKey("feature")->result, QVariantList{(QVariantMap{{"code", "sea"}})});
        QVERIFY(!getFindCodeHelpByHelpKey("feature", "code = 'hill'"));
        QCOMPARE(getFindCodeHelpByHelpKey("it's")->descript, QString("Title"));
        QCOMPARE(getFindCodeHelpByHelpKey("window")->winName, QString("GuestWnd"));
        QCOMPARE(getTranslateCodeHelpByHelpKey("feature", {}, "sea,B")->translateText,
                 QStringList({"Sea_view", "Of B"}));
        QCOMPARE(getTranslateCodeHelpByHelpKey("feature", {}, "1=1")->translateText, QStringList());
    }

    void workSheetsHaveStatusesAndButtons()
    {
        QCOMPARE(getWorkSheetByWinName("01", "arrivals")->size(), 0);
        const auto mainSheet =
            insertCodeRow<WorkSheet>({{"moduCode", "00"}, {"winName", "arrivals"}, {"sysListMetaIdShow", 7}});
        const auto dueStatus = insertCodeRow<WorkStatus>({{"workSheetId", mainSheet}, {"sta", "R"}, {"listOrder", 2}});
        insertCodeRow<WorkStatus>({{"workSheetId", mainSheet}, {"sta", "I"}, {"listOrder", 1}});
        insertCodeRow<WorkBtn>({{"workSheetId", mainSheet}, {"descript", "old"}, {"isHalt", "T"}});
        auto sheets = *getWorkSheetByWinName("01", " arrivals ");
        QCOMPARE(sheets.size(), 1);
        QCOMPARE(sheets[0].workStatuses.size(), 2);
        QCOMPARE(sheets[0].workBtns.size(), 0);

        insertCodeRow<WorkSheet>({{"parentId", mainSheet}, {"listOrder", 2}, {"descript", "all"}});
        const auto childSheet =
            insertCodeRow<WorkSheet>({{"parentId", mainSheet}, {"listOrder", 1}, {"sysListMetaIdShow", 8}});
        insertCodeRow<WorkSheetStatusCfg>(
            {{"workSheetId", childSheet}, {"workStatusId", dueStatus}, {"isDefault", "T"}});
        sheets = *getWorkSheetByWinName("01", "arrivals");
        QCOMPARE(sheets.size(), 2);
        QCOMPARE(sheets[0].workStatuses.size(), 1);
        QCOMPARE(sheets[0].workStatuses[0].isDefault, QString("T"));
        QCOMPARE(sheets[1].workStatuses.size(), 2);
        QCOMPARE(sheets[1].sysListMetaIdShow, QString("7"));

        getLoggedInUser = [] { return LoggedInUser{.code = "ANN", .isGroupLogin = true}; };
        QVERIFY(!getWorkSheetByWinName("01", "arrivals"));
    }

    void sqlStatementsAreBuilt()
    {
        SQLHelper query("SELECT * FROM CodeBase WHERE 1=1");
        query.appendInSql(" and code", {"a", "b"}).appendOrSql(" or flag = ?", {"x"});
        query.setFirstResult(20);
        QCOMPARE(query.getSQL(), QString("SELECT * FROM CodeBase WHERE 1=1 and code IN(?,?)  and ( 1=2 or flag = ?) "
                                         " LIMIT -1 OFFSET 20"));
        QCOMPARE(BaseDaoImpl::findShWithClass<CodeBase>(query).size(), 0);

        insertCodeRow<CodeBase>({{"code", "a"}});
        SQLHelper deleteWithEmptyList("DELETE FROM CodeBase WHERE 1=1");
        deleteWithEmptyList.appendInSql(" and code", {});
        QCOMPARE(BaseDaoImpl::bulkUpdateSh(deleteWithEmptyList), 0);
        QCOMPARE(Database::getInstance().select<CodeBase>().size(), 1);
    }

    void recordsAreCreatedByClassName()
    {
        auto row = ClassUtil::generateInstance("com.ostrel.entity::CodeBase", "code=a&listOrder=3&hotelId=7");
        QCOMPARE(row.value<CodeBase>().listOrder, 3);
        QCOMPARE(row.value<CodeBase>().hotelId, Num(7));
        QCOMPARE(ClassUtil::getClassShortName(row), QString("CodeBase"));
        QVERIFY(ClassUtil::getClassByName("entity.CodeBase"));
        BeanUtils::copyProperties(QVariantMap{{"code", "b"}, {"flag", "f"}}, row, {"flag"});
        QCOMPARE(row.value<CodeBase>().code, QString("b"));
        QCOMPARE(row.value<CodeBase>().flag, QString(""));
    }
};

QTEST_GUILESS_MAIN(CodeLookupsTest)
#include "code_lookups.moc"
