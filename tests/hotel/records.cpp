#include "base/text/language.h"
#include "hotel/audit/audit.h"
#include "hotel/cashier/card_slips.h"
#include "hotel/folio/offline_credit.h"
#include "hotel/guest/guest_profile.h"
#include "hotel/guest/name_split.h"
#include "hotel/housekeeping/room_check.h"
#include "hotel/report/report.h"
#include "hotel/sales/budget.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/login.h"
#include "hotel/texts/row_texts.h"
#include "remote/amf.h"

#include <QTest>

using namespace MivoUtil;

class HotelRecordsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void recordsUseServerClassNames()
    {
        QCOMPARE(RecordType::of<User>().wireName, "com.ostrel.entity.User");
        QCOMPARE(RecordType::of<UserDto>().wireName, "com.ostrel.dto.UserDto");
        QCOMPARE(RecordType::of<Container>().wireName, "com.ostrel.vo.Container");
    }

    void recordsSurviveSerialization()
    {
        SignRequisitions slip;
        slip.terminalOperator = "01";
        QCOMPARE(value(slip, "operator"), "01");
        BudgetEnterItemDto item;
        item.children.resize(2);
        item.children[1].code = "ROOM";
        OfflineCreditExtendDto extension;
        extension.extend.emplace().extendFee = 388;
        extension.masterDto = QVariantMap{{"rmno", "0801"}};
        GuestInfoDto guest;
        guest.setDefaltAddr("1 West Lake Road");
        for (const auto &record : {QVariant::fromValue(slip), QVariant::fromValue(item), QVariant::fromValue(extension),
                                   QVariant::fromValue(guest)})
            QCOMPARE(amf::decode(amf::encode(record)).value, record);
    }

    void guestHasOneDefaultAddress()
    {
        GuestInfoDto guest;
        QVERIFY(guest.street().isEmpty() && guest.guestLinkAddrs.isEmpty());
        guest.guestLinkAddrs.resize(3);
        guest.guestLinkAddrs[1].isDefault = guest.guestLinkAddrs[2].isDefault = "T";
        guest.setDefaltAddr("here");
        QCOMPARE(guest.guestLinkAddrs[1].street, "here");
        guest.guestLinkAddrs.resize(1);
        guest.setDefaltAddr("there");
        QCOMPARE(guest.guestLinkAddrs[0].isDefault, "T");
        QCOMPARE(guest.street(), "there");
    }

    void creditRefusalNamesReason()
    {
        OfflineCreditCheck check;
        check.errorSubMsg = "no such order";
        QCOMPARE(check.getErrorMsg(), Language::text("marketplace_failure"));
        check.errorMsg = "Refused";
        QCOMPARE(check.getErrorMsg(), "Refused(no such order)");
        check.errorSubMsg = QString();
        QCOMPARE(check.getErrorMsg(), "Refused");
    }

    void firstFlagHoldsAttachmentCount()
    {
        QCOMPARE(marksWithAttachmentCount("0010", 12), "*010");
        QCOMPARE(marksWithAttachmentCount("", 3), "3");
    }

    void numbersAreFormattedAndParsed()
    {
        QCOMPARE(NumberlabelToFix0(-12.9), "-12");
        QCOMPARE(NumberlabelToFix0("none"), "0");
        QCOMPARE(NumberlabelToFix2(12), "12.00");
        QCOMPARE(NumberlabelToFix2("none"), "");
        QCOMPARE(balanceLableFunction(QVariantMap{{"charge", 100}, {"pay", 30.5}}), "69.50");
        QCOMPARE(valueParseFunctionNotNaN(""), 0.);
        QCOMPARE(valueParseFunctionNotNaNRestrict("abc-12.50kg"), -12.5);
        QCOMPARE(valueParseFunctionNotNaNRestrict("1,5"), 1.);
    }

    void roomCheckReplyKeepsRequestData()
    {
        RoomCheckReportInfoDto requestedCheck;
        requestedCheck.id = 7;
        requestedCheck.sta = RoomCheck::Answered;
        requestedCheck.rmno = "0801";
        requestedCheck.stationId = "FD1";
        requestedCheck.answerUser = "AMY";
        const auto doneCheck = requestedCheck.toDoneCheck();
        QCOMPARE(doneCheck.sta, "9");
        QCOMPARE(doneCheck.id, Num(7));
        QCOMPARE(doneCheck.rmno, "0801");
        QCOMPARE(doneCheck.stationId, "FD1");
        QCOMPARE(doneCheck.answerUser, "AMY");

        HouseKeepingSearchDto search;
        QCOMPARE(search.toSqlCondition(), "1=1");
        search.houseKeeper = "O'HARA,LI";
        search.endDate = QDateTime(QDate(2024, 5, 1), QTime(9, 0));
        QCOMPARE(search.toSqlCondition(),
                 "1=1 AND DATE(a.create_datetime) <= '2024-05-01' AND a.house_keeper IN ('O''HARA','LI')");
    }

    void newRecordsHaveUnsetIds()
    {
        QCOMPARE(toJson(OperationInfo{}), R"({createUser:"",hotelGroupId:"NaN",hotelId:"NaN",id:"NaN",modifyUser:""})");
        QVERIFY(toJson(Hotel{}).contains("id:0"));
        QVERIFY(User{}.isNew());
    }

    void callHeadersContainNoSecrets()
    {
        UserDto answer;
        answer.user.emplace().code = "AMY";
        answer.user->password = answer.user->authPassword = "secret";
        answer.authCode = "rsv!map";
        answer.bizDateStr = "2024-05-01";
        answer.alert = "Rebuild";
        answer.cashier = "2";
        answer.hotelGroup.emplace().id = 7;
        answer.hotel.emplace().id = 8;
        answer.hotel->descriptEn = QString();
        answer.hotel->city = "Hangzhou";
        answer.workStation.emplace().computerInfo = "PC-1[10.0.0.1]";

        const auto simple = answer.simpleUserDto();
        const auto text = toJson(simple);
        QVERIFY(!text.contains("secret") && !text.contains("assword") && !text.contains("rsv!map"));
        QVERIFY(text.contains("cashier:\"2\",hotel:{code:\"\",descript:\"\",hotelGroupId:7,id:8,listOrder:0},"
                              "hotelGroup:{code:\"\",descript:\"\",descriptEn:\"\",id:7,listOrder:0},user:{"));
        QVERIFY(text.endsWith("workStation:{code:\"\",computerInfo:\"PC-1[10.0.0.1]\",descript:\"\",descriptEn:\"\","
                              "hotelGroupId:7,hotelId:8,id:\"NaN\",listOrder:0,mac:\"\"}}"));
        QCOMPARE(answer.user->password, "secret");

        answer.hotelGroup.reset();
        QCOMPARE(answer.simpleUserDto().hotel->hotelGroupId, Num(0));
    }

    void splitNamesAreFormatted()
    {
        TextInputEvent name;
        name.enFirstName = "JOHN";
        name.enLastName = "VAN DER BERG";
        QCOMPARE(name.name2(), "John Van Der Berg");
        QCOMPARE(name.enFullNameNnLF(), "Van Der Berg John");
        name.enLastName = "SMITH";
        QCOMPARE(name.nameCombine(), "JohnSmithJohnSmith");
        name.enFirstName.clear();
        QCOMPARE(name.name2(), " Smith");
    }

    void sharedStateHasUsableDefaults()
    {
        for (const auto *url : {"http://10.0.0.1:8080", "http://10.0.0.1:8080/"}) {
            StaticVar::setServerUrl(url);
            QCOMPARE(StaticVar::serverUrl(), "http://10.0.0.1:8080/");
        }
        StaticVar::setServerUrl("");
        QCOMPARE(StaticVar::serverUrl(), "");
        QCOMPARE(StaticVar::cashiers().size(), 4);
        QCOMPARE(value(StaticVar::cashiers().first(), "label"), "早班");
    }

    void discountsAreShownByName()
    {
        QCOMPARE(MarketActivityConstant::translateDis("RMFEE_SCALE"), Language::text("discount_rate"));
        QCOMPARE(MarketActivityConstant::translateDis("other"), "other");
        QVERIFY(MarketActivityConstant::translateDis({}).isNull());
    }
};

QTEST_GUILESS_MAIN(HotelRecordsTest)
#include "records.moc"
