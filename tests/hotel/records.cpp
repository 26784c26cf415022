#include "base/language.h"
#include "hotel/guest/name_split.h"
#include "hotel/report/report.h"
#include "hotel/staff/login.h"
#include "hotel/system/event_types.h"
#include "hotel/system/shared_state.h"

#include <QTest>

class HotelRecordsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void travelUnderTheServersNames()
    {
        QCOMPARE(RecordType::of<User>().wireName, "com.ostrel.entity.User");
        QCOMPARE(RecordType::of<UserDto>().wireName, "com.ostrel.dto.UserDto");
        QCOMPARE(RecordType::of<Container>().wireName, "com.ostrel.vo.Container");
    }

    void startNewWithTheirIds()
    {
        QCOMPARE(toJson(OperationInfo{}), R"({createUser:"",hotelGroupId:"NaN",hotelId:"NaN",id:"NaN",modifyUser:""})");
        QVERIFY(toJson(Hotel{}).contains("id:0"));
        QVERIFY(User{}.isNew());
    }

    void callsSayWhoWorksWhereAndNothingElse()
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

    void splitNamesHaveLatinForms()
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

    void sharedStateStartsUsable()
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
