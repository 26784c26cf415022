#include "code_fixtures.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/reservation/blocks.h"
#include "hotel/reservation/confirmation.h"
#include "hotel/reservation/grouped_reservations.h"
#include "hotel/reservation/new_reservation.h"
#include "hotel/reservation/rooms.h"
#include "hotel/room/quick_stays.h"
#include "hotel/room/room_conflict.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/linked_stays.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_period.h"
#include "hotel/stay/stay_text.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QTest>

using namespace MivoUtil;

class StayRulesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    int lastListOrder = 0;

    // Sets options from a list such as "walkin/default_name=Guest".
    void setHotelOptions(const QString &list)
    {
        for (const auto &option : list.split(u' ', Qt::SkipEmptyParts))
            setHotelOption(option.section(u'/', 0, 0), option.section(u'/', 1).section(u'=', 0, 0),
                           option.section(u'=', 1));
    }
    void insertCodeBaseRow(const QString &parent, const QString &code, const QString &flag,
                           const QString &categories = {})
    {
        insertCodeRow<CodeBase>({{"parentCode", parent},
                                 {"code", code},
                                 {"flag", flag},
                                 {"codeCategory", categories},
                                 {"listOrder", ++lastListOrder}});
    }
    static void setBizDateAndTime(const QString &bizDate, const QString &now)
    {
        DateUtils::bizDate = DateUtils::parseDateString(bizDate);
        DateUtils::setServerTimestamp(DateUtils::parseDateString(now).toMSecsSinceEpoch());
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        Service::hotelIdsProvider = [] { return HotelIds(1, 1); };
    }
    void init() { clearCodeTables(); }

    void newCardHolderDropsFormerPhone()
    {
        VipGuestInfoDto first, second;
        first.mobile = "13900000001";
        FMasterDto reservation;
        copyMemberDataToGuest(reservation, first);
        reservation.masterBase.mobile = "057100000"; // the booker's own phone
        copyMemberDataToGuest(reservation, second, first.mobile);
        QCOMPARE(reservation.masterGuest.mobile, "");
        QCOMPARE(reservation.masterBase.mobile, "057100000");
    }

    void departureFollowsOptions_data()
    {
        QTest::addColumn<QString>("options");
        QTest::addColumn<QString>("bizDate");
        QTest::addColumn<QString>("now");
        QTest::addColumn<QString>("walkIn");
        QTest::addColumn<QString>("quick");
        const auto addRow = [](const char *name, const char *options, const char *bizDate, const char *now,
                               const char *walkIn, const char *quick) {
            QTest::newRow(name) << options << bizDate << now << walkIn << quick;
        };
        const char *withTime = "reserve/default_dep_time=12:00 ratemode/morning_time_half_rmrate=06:00";
        const char *longStay = "reserve/default_dep_time=12:00 ratemode/morning_time_half_rmrate=06:00 "
                               "walkin/room_long=T";
        const char *noTime = "ratemode/morning_time_half_rmrate=06:00";
        const char *invalidTime = "reserve/default_dep_time=12 ratemode/morning_time_half_rmrate=06:00";
        addRow("during the day", withTime, "2024-02-28", "2024-02-28 10:00", "02-29 12:00 1", "02-29 12:00 1");
        addRow("before the morning", withTime, "2024-02-28", "2024-02-28 05:59", "02-28 12:00 0", "02-28 12:00 0");
        addRow("when the morning begins", withTime, "2024-02-28", "2024-02-28 06:00", "02-29 12:00 1", "02-29 12:00 1");
        addRow("audit not done yet", withTime, "2024-02-27", "2024-02-28 05:00", "02-28 12:00 0", "02-29 12:00 1");
        addRow("audit done before midnight", withTime, "2024-02-29", "2024-02-28 05:00", "03-01 12:00 1",
               "03-01 12:00 1");
        addRow("long stay", longStay, "2024-02-28", "2024-02-28 10:00", "03-29 12:00 30", "02-29 12:00 1");
        addRow("long stay before the morning", longStay, "2024-02-28", "2024-02-28 05:00", "02-28 12:00 0",
               "02-28 12:00 0");
        addRow("departure time not set", noTime, "2024-02-28", "2024-02-28 10:30", "02-29 10:30 1", "02-29 00:00 1");
        addRow("departure time not set, before the morning", noTime, "2024-02-28", "2024-02-28 05:00", "02-29 05:00 1",
               "02-29 05:00 1");
        addRow("invalid departure time", invalidTime, "2024-02-28", "2024-02-28 05:00", "02-29 05:00 1",
               "02-29 05:00 1");
    }
    void departureFollowsOptions()
    {
        QFETCH(QString, options);
        QFETCH(QString, bizDate);
        QFETCH(QString, now);
        setHotelOptions(options);
        insertCodeBaseRow(StaticConst::RATECODE_CATEGROY, "LONG", RateFlag::LONG_STAY);
        setBizDateAndTime(bizDate, now);
        const auto stayPeriodText = [](const FMasterDto &stay) {
            return DateUtils::format(stay.masterBase.dep, "MM-DD JJ:NN") + ' ' + stay.liveDayNum.toString();
        };
        FMasterDto walkIn, quick;
        setDefaultData(walkIn);
        QTEST(stayPeriodText(walkIn), "walkIn");
        resetDefaultReserveValues(quick);
        QTEST(stayPeriodText(quick), "quick");
    }

    // The user enters one night if the quick check-in was opened before midnight, and two if it was opened afterwards.
    void quickCheckInCountsNightThatIsEnding_data()
    {
        QTest::addColumn<QString>("opened");
        QTest::addColumn<int>("nights");
        QTest::addColumn<QString>("confirmed");
        QTest::addColumn<QString>("departure");
        QTest::newRow("before midnight") << "2026-01-03 23:58" << 1 << "2026-01-03 23:59"
                                         << "01-04 12:00 1";
        QTest::newRow("open over midnight") << "2026-01-03 23:58" << 1 << "2026-01-04 00:01"
                                            << "01-04 12:00 0";
        QTest::newRow("open until the morning") << "2026-01-03 23:58" << 1 << "2026-01-04 06:00"
                                                << "01-05 12:00 1";
        QTest::newRow("after midnight") << "2026-01-04 00:01" << 2 << "2026-01-04 00:02"
                                        << "01-06 12:00 2";
    }
    void quickCheckInCountsNightThatIsEnding()
    {
        setHotelOptions("reserve/default_dep_time=12:00 ratemode/morning_time_half_rmrate=06:00");
        QFETCH(QString, opened);
        setBizDateAndTime("2026-01-03", opened);
        const auto enteredStay = QuickStays::createDefaultStay();
        QFETCH(QString, confirmed);
        setBizDateAndTime("2026-01-03", confirmed);
        QFETCH(int, nights);
        const auto stay = QuickStays::createWalkInStays(enteredStay, nights, {{"801", "SK"}}, {}).first();
        QTEST(DateUtils::format(stay.masterBase.dep, "MM-DD JJ:NN") + ' ' + stay.liveDayNum.toString(), "departure");
    }

    void newStayHasConfiguredDefaults()
    {
        setHotelOptions(
            "walkin/default_name= walkin/default_sex=1 walkin/default_code_rate=RACK walkin/default_market=WI "
            "reserve/default_market_l=LONG reserve/default_market_m=MEM ratecode/MVC=MVIP "
            "reserve/default_keep_time=18:30 walkin/rate_code_category=STD");
        insertCodeBaseRow(StaticConst::RATECODE_CATEGROY, "STD", RateFlag::RACK);
        insertCodeBaseRow(StaticConst::RATECODE_CATEGROY, "CARD", RateFlag::MEMBER);
        insertCodeBaseRow(StaticConst::RATECODE_CATEGROY, "LS", RateFlag::LONG_STAY);
        const auto defaultCodes = [](const FMasterDto &stay) {
            const auto &base = stay.masterBase;
            return QStringList{base.ratecode, base.ratecodeCategory, base.market}.join(' ');
        };

        FMasterDto stay;
        stay.masterGuest.name = "Somebody";
        stay.masterGuest.idCode = "01";
        setDefaultData(stay);
        QCOMPARE(stay.masterGuest.name, ""); // the option exists, but is empty
        QCOMPARE(stay.masterGuest.idCode, "01");
        QCOMPARE(defaultCodes(stay), "RACK STD WI");
        resetDefaultReserveValues(stay, StaticConst::GUEST_VIP);
        QCOMPARE(defaultCodes(stay), "MVIP CARD MEM");
        QCOMPARE(DateUtils::format(stay.masterBase.cutoffDate), "2012-01-01 18:30:00");
        setHotelOptions("walkin/room_long=T");
        setDefaultData(stay);
        QCOMPARE(defaultCodes(stay), "RACK LS LONG");
        setHotelOptions("walkin/room_long=T walkin/default_ratecode_l=MONTH");
        setDefaultData(stay);
        QCOMPARE(defaultCodes(stay), "MONTH LS LONG");
        setHotelOptions("walkin/room_long=T walkin/default_rmtype=SK");
        const auto account = DataUtil::generateInitFMasterDto(StayClass::HOUSE_ACCOUNT);
        QCOMPARE(defaultCodes(account) + ' ' + account.masterBase.rmtype, "RACK STD WI SK");
    }

    // The single-page form has no long stays, and requires the guest's name.
    void newReservationHasConfiguredDefaults()
    {
        setHotelOptions("walkin/room_long=T walkin/default_name=NoName walkin/default_code_rate=RACK "
                        "walkin/default_ratecode_l=MONTH");
        insertCodeBaseRow(StaticConst::RATECODE_CATEGROY, "LS", RateFlag::LONG_STAY);
        setBizDateAndTime("2024-03-10", "2024-03-11 01:00");
        const auto reservationText = [](const FMasterDto &reservation) {
            const auto &block = reservation.rsvSrcList[0];
            return QStringList{reservation.masterGuest.name, block.ratecode, block.ratecodeCategory,
                               DateUtils::format(block.rsvArrDate, "MM-DD JJ:NN"),
                               DateUtils::format(block.rsvDepDate, "MM-DD JJ:NN")}
                .join(' ');
        };
        QCOMPARE(reservationText(createDefaultReservation(false)), "NoName MONTH LS 03-11 18:00 04-10 14:00");
        QCOMPARE(reservationText(createDefaultReservation(true)), " RACK  03-11 18:00 03-12 12:00");
        QCOMPARE(createDefaultReservation(true).rsvSrcList[0].arrDate, QDate(2024, 3, 11).startOfDay());
        FMasterDto fromBoard;
        MivoUtil::resetDefaultReserveValues(fromBoard);
        setReservationDefaults(fromBoard, true);
        QCOMPARE(fromBoard.masterGuest.name, "");
    }

    void marketsDependOnRateCategory()
    {
        for (const char *flag : {"1", "2", "3", "7", "9"}) // rack rate, group, company, long stay, day use
            insertCodeBaseRow(StaticConst::RATECODE_CATEGROY, QString("C") + flag, flag);
        insertCodeBaseRow(StaticConst::MARKET, "M1", "", "C10,C2");
        insertCodeBaseRow(StaticConst::MARKET, "M2", "", "C3,C1");
        insertCodeBaseRow(StaticConst::MARKET, "M3", "", "");
        const auto joinCodes = [](const QList<CodeBase> &rows) {
            QStringList codes;
            for (const auto &row : rows)
                codes += row.code;
            return codes.join(' ');
        };
        QCOMPARE(joinCodes(getRateCodeCategroy()), "C1 C3");
        QCOMPARE(joinCodes(getRateCodeCategroy(true, true)), "C7");
        QCOMPARE(joinCodes(getRateCodeCategroy(false)), "C2");
        QCOMPARE(joinCodes(filterMarketCode("C1")), "M2");
        QCOMPARE(joinCodes(filterMarketCode("")), "M1 M2 M3");
        QCOMPARE(joinCodes(filterCompanyMarketLink("C")), "M2");
        QCOMPARE(joinCodes(filterCompanyMarketLink("X")), "");
        const QVariantList rates{QVariantMap{{"code", "A"}, {"category", "C1"}},
                                 QVariantMap{{"code", "B"}, {"category", "C2"}}};
        QCOMPARE(filterRateCode("C2", rates), QVariantList{rates[1]});
    }

    void marketActivityChangesRate_data()
    {
        QTest::addColumn<QString>("rules"); // "type rule", starting with the plain rate
        QTest::addColumn<QString>("rate");
        const auto addRow = [](const char *rules, const char *rate) { QTest::newRow(rules) << rules << rate; };
        addRow("300", "300.00 false");
        addRow("300;RMFEE_SCALE 0.85,1,2", "255.00 true");
        addRow("298;RMFEE_SCALE 0.9,0,0", "270.00 true");
        addRow("100;RMFEE_SCALE 1.1,1,0", "110.00 true"); // binary fractions would give 111
        addRow("100.5;RMFEE_SCALE 0.7,2,2", "70.30 true");
        addRow("333;RMFEE_SCALE 0.5", "167.00 true");
        addRow("300;RMFEE_AD 50,8", "250.00 true");
        addRow("0.3;RMFEE_AD 0.1;RMFEE_AP 20", "20.20 true");
        addRow("300;RMFEE_FIX 199.9;POINT_AD 5", "199.90 true");
        addRow("300;RMFEE_SCALE much", " true");
    }
    void marketActivityChangesRate()
    {
        QFETCH(QString, rules);
        setBizDateAndTime("2024-02-28", "2024-02-28 10:00");
        const QDateTime today = DateUtils::bizDate;
        QVariantList rows{QVariantMap{{"rsvDate", today.addDays(1)}, {"type", "RMFEE_FIX"}, {"value", "1"}}};
        for (const auto &rule : rules.split(u';'))
            rows += rule.contains(u' ')
                        ? QVariantMap{{"rsvDate", today},
                                      {"type", rule.section(u' ', 0, 0)},
                                      {"value", rule.section(u' ', 1)}}
                        : QVariantMap{{"rsvDate", today}, {"type", "RMFEE"}, {"realRate", rule.toDouble()}};
        const auto found = getRealRateByMarketActivity(rows);
        QTEST(found.realRate.toString() + (found.hasMarketActivity ? " true" : " false"), "rate");
    }

    void codesAreDescribed()
    {
        insertCodeRow<CodeBase>(
            {{"parentCode", "market_code"}, {"code", "WI"}, {"descript", "散客"}, {"descriptEn", "Walk-in"}});
        insertCodeRow<TranslateTable>(
            {{"catalog", "company_base"}, {"code", "1024"}, {"descript", "远洋"}, {"descriptEn", "Far"}});
        FMasterDto stay;
        stay.masterBase.market = "WI";
        stay.masterBase.src = "unknown";
        stay.masterBase.rmtype = "DLX";
        stay.masterBase.sourceId = 1024;
        stay.masterBase.rsvType = "6";
        stay.masterDes.rsvTypeDes = "Guaranteed";
        translatePageValues(stay);
        QCOMPARE((QStringList{stay.marketDes, stay.srcDes, stay.rmtypeDes, stay.companyDes, stay.rsvTypeDes}),
                 (QStringList{"散客", "", "DLX", "远洋", "Guaranteed"}));

        // Codes that a hotel adds often have no English name.
        insertCodeRow<CodeBase>({{"parentCode", "channel"}, {"code", "WEB"}, {"descript", "官网"}});
        stay.masterBase.channel = "WEB";
        Language::setLocale("en_US");
        translatePageValues(stay);
        QCOMPARE((QStringList{stay.marketDes, stay.channelDes}), (QStringList{"Walk-in", "官网"}));
        Language::setLocale("zh_CN");
    }

    void unavailableRoomNamesReason_data()
    {
        QTest::addColumn<QString>("guest"); // status, arrival and departure in hours from today's noon
        QTest::addColumn<int>("nights");
        QTest::addColumn<QString>("key");
        QTest::addRow("free") << "" << 1 << "";
        QTest::addRow("occupied room") << "I -20 24" << 1 << "room_taken";
        QTest::addRow("reserved for tonight") << "R 6 24" << 1 << "room_kept";
        QTest::addRow("reserved for this evening") << "R 6 10" << 1 << "room_kept";
        QTest::addRow("reserved for this morning") << "R -4 -1" << 1 << "";
        QTest::addRow("day use before a reservation") << "R 6 24" << 0 << "";
        QTest::addRow("departure when a reservation begins") << "R 54 78" << 2 << "";
        QTest::addRow("stay overlaps a reservation") << "R 54 78" << 3 << "room_kept";
        QTest::addRow("departed guest") << "O -20 1" << 1 << "";
    }
    void unavailableRoomNamesReason()
    {
        QFETCH(QString, guest);
        QFETCH(int, nights);
        const QDateTime noon(QDate(2024, 5, 1), QTime(12, 0));
        setBizDateAndTime("2024-05-01", "2024-05-01 12:00");
        RoomToopTip tip;
        tip.roomType = "SK";
        if (const auto facts = guest.split(u' '); facts.size() == 3) {
            RoomInfoDto info;
            info.accntId = "8";
            info.sta = facts[0];
            info.name = "Kim";
            info.arr = noon.addSecs(facts[1].toInt() * 3600);
            info.dep = noon.addSecs(facts[2].toInt() * 3600);
            tip.lrif.append(info);
        }
        const StayPeriod days{noon, nights ? noon.addDays(nights) : noon.addSecs(4 * 3600)};
        FMasterDto other, sharer;
        other.masterBase.id = 7;
        sharer.masterBase.id = 8;
        const auto conflict = roomConflictError("505", tip, days, other);
        QFETCH(QString, key);
        QCOMPARE(conflict.isEmpty(), key.isEmpty());
        QVERIFY2(conflict.contains(Language::text(key).section(u'}', 1, 1).section(u'{', 0, 0)), qPrintable(conflict));
        QVERIFY(roomConflictError("505", tip, days, sharer).isEmpty());
        QVERIFY(!roomConflictError("999", {}, days, other).isEmpty());
        other.masterLiveList.append(sharer);
        QVERIFY(roomConflictError("505", tip, days, other).isEmpty());
    }

    // Each of the `neighbours` is another stay in the room, or a period in which the room is closed. The expected text
    // has one letter for each of them: the room is taken ("t"), kept for a reservation ("k") or closed ("c"), or there
    // is no conflict (".").
    void onlyAddedTimeIsCheckedForConflicts_data()
    {
        // Status, arrival and departure in days from today's noon. "-" means that the room is closed. Guests who are in
        // the same room at the same time share it.
        const QStringList ofReserved{"I -2 1", "I -2 4", "R 2 4", "R 6 8", "R 4 6", "- 2 3", "- 6 7"};
        const QStringList ofInHouse{"I -1 2", "I -1 1", "I 0 3", "R 2 4", "R 3 4", "- 2 3", "- -3 0"};
        const struct
        {
            const char *now, *arr, *dep, *conflictsInSameRoom, *conflictsInOtherRoom;
        } cases[] = {{"R 4 6", "4", "6", ".......", "....k.."},     {"R 4 6", "3", "6", ".tk..c.", ".tk.kc."},
                     {"R 4 6", "5", "6", ".......", "....k.."},     {"R 4 6", "4", "7", "...k..c", "...kk.c"},
                     {"R 4 6", "3", "7", ".tkk.cc", ".tkkkcc"},     {"R 4 6", "5", "7", "...k..c", "...kk.c"},
                     {"R 4 6", "4", "5", ".......", "....k.."},     {"R 4 6", "3", "5", ".tk..c.", ".tk.kc."},
                     {"R 4 6", "0", "6", "ttk..c.", "ttk.kc."},     {"R 4 6", "7", "8", "...k..c", "...k..c"},
                     {"I -1 2", "-1", "2", ".......", "ttt...c"},   {"I -1 2", "-1", "1", ".......", "ttt...c"},
                     {"I -1 2", "-1", "3", "...k.c.", "tttk.cc"},   {"I -1 2", "-1", "4", "...kkc.", "tttkkcc"},
                     {"I -1 2", "-1", "2.25", "...k.c.", "ttt...c"}};
        QTest::addColumn<QStringList>("neighbours");
        QTest::addColumn<QStringList>("stay"); // status, arrival, departure, new arrival, new departure
        QTest::addColumn<QString>("rmno");
        QTest::addColumn<QString>("expected");
        for (const auto &[now, arr, dep, conflictsInSameRoom, conflictsInOtherRoom] : cases)
            for (const auto &[rmno, expected] : {std::pair("505", conflictsInSameRoom), {"506", conflictsInOtherRoom}})
                QTest::addRow("%s to %s %s in %s", now, arr, dep, rmno)
                    << (*now == 'R' ? ofReserved : ofInHouse) << QString(now).split(u' ') + QStringList{arr, dep}
                    << rmno << expected;
    }
    void onlyAddedTimeIsCheckedForConflicts()
    {
        QFETCH(QStringList, neighbours);
        QFETCH(QStringList, stay);
        QFETCH(QString, rmno);
        setBizDateAndTime("2024-05-01", "2024-05-01 12:00");
        const auto parseDay = [](const QString &days) {
            return QDateTime(QDate(2024, 5, 1), QTime(12, 0)).addSecs(qint64(days.toDouble() * 24 * 3600));
        };
        FMasterDto savedStay;
        savedStay.masterBase.id = savedStay.masterBase.masterId = 7;
        savedStay.masterBase.rmno = "505";
        savedStay.masterBase.sta = stay[0];
        savedStay.masterBase.arr = parseDay(stay[1]);
        savedStay.masterBase.dep = parseDay(stay[2]);
        auto editedStay = savedStay;
        editedStay.masterBase.rmno = rmno;
        editedStay.masterBase.arr = parseDay(stay[3]);
        editedStay.masterBase.dep = parseDay(stay[4]);
        const auto conflictLetter = [](const QString &error) {
            if (error.isEmpty())
                return '.';
            for (const auto &[key, letter] : {std::pair("room_taken", 't'), {"room_kept", 'k'}, {"room_closed", 'c'}})
                if (error.contains(Language::text(key).section(u'}', 1, 1).section(u'{', 0, 0)))
                    return letter;
            return '?';
        };
        QString conflicts;
        for (const auto &neighbour : neighbours) {
            const auto facts = neighbour.split(u' ');
            RoomToopTip room;
            room.roomType = "SK";
            if (facts[0] == u"-") {
                room.lrid.resize(1);
                room.lrid[0].arr = parseDay(facts[1]).date().startOfDay();
                room.lrid[0].dep = parseDay(facts[2]).date().startOfDay();
            } else {
                room.lrif.resize(1);
                room.lrif[0].accntId = "8";
                room.lrif[0].sta = facts[0];
                room.lrif[0].arr = parseDay(facts[1]);
                room.lrif[0].dep = parseDay(facts[2]);
            }
            conflicts += conflictLetter(roomConflictError(room, editedStay, savedStay));
        }
        QTEST(conflicts, "expected");
    }

    // The night audit has closed the business day before midnight, so the next one has already begun.
    void inHouseGuestBlocksCurrentDay()
    {
        RoomToopTip room;
        room.roomType = "SK";
        room.lrif.resize(1);
        room.lrif[0].accntId = "8";
        room.lrif[0].sta = StaySta::IN_HOUSE;
        room.lrif[0].arr = QDateTime(QDate(2024, 4, 30), QTime(14, 0));
        room.lrif[0].dep = QDateTime(QDate(2024, 5, 2), QTime(12, 0));
        const StayPeriod days{room.lrif[0].dep, room.lrif[0].dep.addDays(1)};
        setBizDateAndTime("2024-05-01", "2024-05-01 23:00");
        QVERIFY(roomConflictError("505", room, days, {}).isEmpty());
        setBizDateAndTime("2024-05-02", "2024-05-01 23:00");
        QVERIFY(!roomConflictError("505", room, days, {}).isEmpty());
    }

    // Some rooms have a number, some only a guest's name, and two guests share a room.
    void roomsOfBlockAreCounted()
    {
        FMasterDto group;
        RsvSrc block;
        block.id = 1;
        block.rmnum = 3;
        group.rsvSrcList = {block};
        const std::tuple<int, const char *, QLatin1String> lines[] = {
            {11, "801", StaySta::IN_HOUSE}, {12, "801", StaySta::IN_HOUSE},  {13, "", StaySta::RESERVED},
            {14, "", StaySta::RESERVED},    {15, "802", StaySta::CANCELLED}, {16, "803", StaySta::NO_SHOW}};
        for (const auto &[id, rmno, sta] : lines) {
            FMasterDto line;
            line.masterBase.masterId = id;
            line.masterBase.masterRsvSrcId = 1;
            line.masterBase.rmno = rmno;
            line.masterBase.sta = sta;
            group.masterLinkList.append(line);
        }
        updateReservationFromBlocks(group);
        QCOMPARE(group.masterBase.rmnum, 3 + 1 + 2); // unassigned rooms, room 801, and rooms with only a name
    }

    void cancellationNamesGuests_data()
    {
        QTest::addColumn<QString>("sta");
        QTest::addColumn<int>("unnamed");
        QTest::addColumn<QString>("lines"); // status of each stay
        QTest::addColumn<QString>("name");
        QTest::addRow("no guest named yet") << "R" << 1 << ""
                                            << "Paul";
        QTest::addRow("another guest") << "R" << 0 << "R"
                                       << "Lucy R";
        QTest::addRow("replaces a cancelled guest") << "R" << 0 << "XI"
                                                    << "Lucy I";
        QTest::addRow("two rooms") << "R" << 0 << "RR"
                                   << "Paul";
        QTest::addRow("another room without a name") << "R" << 1 << "R"
                                                     << "Paul";
        QTest::addRow("cancelled") << "X" << 0 << "X"
                                   << "Lucy X";
    }
    void cancellationNamesGuests()
    {
        FMasterDto reservation;
        reservation.masterGuest.name = "Paul";
        reservation.masterGuest.mobile = "139";
        reservation.companyDes = "Lake Tours";
        QFETCH(QString, sta);
        reservation.masterBase.sta = sta;
        RsvSrc block;
        QFETCH(int, unnamed);
        block.rmnum = unnamed;
        reservation.rsvSrcList = {block};
        QFETCH(QString, lines);
        for (const auto &state : lines) {
            FMasterDto line;
            line.masterBase.sta = state;
            line.masterGuest.name = QStringLiteral("Lucy ") + state;
            line.masterBase.arr = QDateTime({2026, 3, 10}, {23, 0});
            line.masterBase.companyId = state == u'I' ? 2 : 0;
            line.companyDes = "North Shore";
            reservation.masterLinkList.append(line);
        }
        const auto billData = confirmationBillTemplateValues(withRoomDataIfSingleRoom(reservation));
        QTEST(billData["NAME"].toString(), "name");
        // If the reservation has a single room, the confirmation contains the guest and the arrival of that room.
        // Otherwise, it contains the name of the booker, Paul, and no arrival.
        QCOMPARE(billData["ARR"].toDateTime().isValid(), billData["NAME"] != "Paul");
        QCOMPARE(billData["COM"], billData["NAME"] == "Lucy I" ? "North Shore" : "Lake Tours");
        QCOMPARE(billData["MOBILE"], "139");
        // If the room has another rate category than the reservation, the confirmation names the room's company.
        reservation.masterBase.ratecodeCategory = "C";
        QCOMPARE(confirmationBillTemplateValues(withRoomDataIfSingleRoom(reservation))["COM"],
                 billData["NAME"] == "Paul" ? "Lake Tours" : "North Shore");
    }

    // One of two trips is cancelled, so only the dates of the other one remain.
    void cancelledBlockUpdatesReservationDates()
    {
        FMasterDto reservation;
        auto &base = reservation.masterBase;
        for (const int day : {10, 20}) {
            RsvSrc block;
            block.id = day;
            block.rmnum = 1;
            block.rsvArrDate = QDateTime({2026, 3, day}, {18, 0});
            block.rsvDepDate = block.rsvArrDate.addDays(2);
            reservation.rsvSrcList.append(block);
        }
        base.arr = reservation.rsvSrcList[0].rsvArrDate;
        base.cutoffDate = base.arr.addSecs(7200);
        const auto reservationDays = [&] {
            updateReservationFromBlocks(reservation);
            return QStringList{base.arr.toString("d"), base.dep.toString("d"), base.cutoffDate.toString("d")}.join(' ');
        };
        QCOMPARE(reservationDays(), "10 22 10");
        reservation.rsvSrcList[0].rmnum = 0;
        QCOMPARE(reservationDays(), "20 22 20");
        FMasterDto room; // the cancelled block still has a room with a number
        room.masterBase.masterRsvSrcId = 10;
        room.masterBase.rmno = "801";
        reservation.masterLinkList = {room};
        QCOMPARE(reservationDays(), "10 22 10");
        reservation.masterLinkList[0].masterBase.sta = StaySta::CANCELLED;
        reservation.rsvSrcList[1].rmnum = 0;
        QCOMPARE(reservationDays(), "10 22 10"); // no rooms are left, so the dates stay unchanged
    }

    // The user changes the arrival time of the reservation. Blocks for later days keep their own time.
    void firstRoomBlockFollowsArrivalTime()
    {
        FMasterDto loaded;
        for (const int hour : {18, 12}) {
            RsvSrc block;
            block.rsvArrDate = QDateTime({2026, 3, 28 - hour}, {hour, 0});
            loaded.rsvSrcList << block;
        }
        loaded.masterBase.arr = loaded.rsvSrcList[0].rsvArrDate;
        auto reservation = loaded;
        setReservationArrivalTime(reservation, {23, 0});
        QCOMPARE(reservation.rsvSrcList[0].rsvArrDate, QDateTime({2026, 3, 10}, {23, 0}));
        QCOMPARE(reservation.rsvSrcList[1].rsvArrDate, loaded.rsvSrcList[1].rsvArrDate);
    }

    // An arrival after midnight counts as 23:59 of the evening before.
    void holdAfterMidnightEndsNextDay()
    {
        setHotelOptions("ratemode/morning_time_half_rmrate=06:00");
        const QDate day(2026, 3, 10);
        const std::tuple<QTime, QTime, int> holds[] = {{{18, 0}, {20, 0}, 10},
                                                       {{23, 59}, {0, 0}, 11},
                                                       {{23, 59}, {5, 59}, 11},
                                                       {{23, 59}, {6, 0}, 10},
                                                       {{1, 0}, {2, 0}, 10}};
        for (const auto &[arrival, hour, until] : holds)
            QCOMPARE(roomHoldDeadline({day, arrival}, hour), QDateTime({2026, 3, until}, hour));
        MasterBase base;
        base.arr = QDateTime(day, {23, 59});
        base.cutoffDate = roomHoldDeadline(base.arr, {2, 0});
        setArrivalAndHoldDeadline(base, base.arr.addDays(-3));
        QCOMPARE(base.cutoffDate, QDateTime({2026, 3, 8}, {2, 0}));
        base.arr = QDateTime(day, {18, 0});
        base.cutoffDate = QDateTime(day, {20, 0});
        setArrivalAndHoldDeadline(base, QDateTime(day, {19, 0}));
        QCOMPARE(base.cutoffDate, QDateTime(day, {20, 0}));
        setArrivalAndHoldDeadline(base, QDateTime(day, {23, 59}));
        QCOMPARE(base.cutoffDate, QDateTime(day.addDays(1), {0, 59}));

        FMasterDto loaded;
        const auto isRefused = [&](QTime arrival) { return !nightArrivalError({day, arrival}, loaded).isEmpty(); };
        QVERIFY(!isRefused({6, 0}));
        loaded.masterBase.arr = QDateTime(day, {1, 0}); // a new reservation that was kept in the tray
        QVERIFY(isRefused({1, 0}));
        loaded.masterBase.id = 7;
        QVERIFY(!isRefused({1, 0}));
        QVERIFY(isRefused({2, 0}));
        setBizDateAndTime("2026-03-10 00:00:00",
                          "2026-03-10 02:10:00"); // the business day of the evening before is closed
        QVERIFY(!isRefused({3, 30}) && isRefused({2, 0}));
        setBizDateAndTime("2026-03-09 00:00:00", "2026-03-10 02:10:00");
        QVERIFY(nightArrivalError({day, {3, 30}}, loaded).contains("03-09") &&
                nightArrivalError({day, {2, 0}}, loaded).contains("03-10"));
        loaded.masterBase.rsvClass = StayClass::DAY_USE;
        QVERIFY(!isRefused({2, 0}));
        loaded = FMasterDto();
        setHotelOptions("reserve/default_arr_time=00:00"); // the default time, not typed by the user
        QVERIFY(!isRefused({0, 0}) && isRefused({2, 0}));
        setHotelOptions("ratemode/morning_time_half_rmrate=");
        QVERIFY(!isRefused({2, 0}));
    }

    // A block that the server has already accepted stays valid until it is changed.
    void blockLengthIsValidated()
    {
        using namespace StayClass;
        setBizDateAndTime("2026-03-10 00:00:00", "2026-03-10 12:00:00");
        const struct
        {
            int nights, savedNights; // -1: a new block
            QLatin1String rsvClass;
            const char *field; // the first field with an error
        } cases[] = {{0, -1, ORDINARY, "depDate"}, {0, -1, DAY_USE, "rmtype"},   {0, 0, ORDINARY, "rmtype"},
                     {0, 2, ORDINARY, "depDate"},  {90, -1, ORDINARY, "rmtype"}, {91, -1, ORDINARY, "depDate"},
                     {91, 91, ORDINARY, "rmtype"}};
        for (const auto &[nights, savedNights, rsvClass, field] : cases) {
            RsvSrc block;
            block.rmnum = 1;
            block.rsvArrDate = DateUtils::bizDate;
            block.rsvDepDate = block.rsvArrDate.addDays(nights).addSecs(3600);
            FMasterDto reservation, loaded;
            if (savedNights >= 0) {
                block.id = 5;
                auto loadedBlock = block;
                loadedBlock.rsvDepDate = block.rsvArrDate.addDays(savedNights);
                loaded.rsvSrcList = {loadedBlock};
            }
            reservation.masterBase.rsvClass = rsvClass;
            reservation.rsvSrcList = {block};
            QCOMPARE(validateBlock(reservation, 0, loaded).field, field);
        }
    }

    // The user reserves two rooms of one type and one of another on the room board. The rooms are held until the day of
    // arrival.
    void reservationFromRoomBoardHasBlocks()
    {
        setBizDateAndTime("2026-03-10 00:00:00", "2026-03-10 12:00:00");
        auto reservation = QuickStays::createUnsavedReservation({}, {{"307", "DK"}, {"308", "DK"}, {"206", "ST"}}, 3,
                                                                {}, {}, {}, {{"ST", Money(280)}});
        setReservationDefaults(reservation, false);
        const auto &base = reservation.masterBase;
        QCOMPARE(base.rmnum, 3);
        QCOMPARE(base.arr.date().daysTo(base.dep.date()), 3);
        QCOMPARE(reservation.rsvSrcList[0].realRate, Money(0));
        QCOMPARE(reservation.rsvSrcList[1].realRate, Money(280));
        for (auto &block : reservation.rsvSrcList)
            block.rsvArrDate = block.rsvArrDate.addDays(2);
        updateReservationFromBlocks(reservation);
        QCOMPARE(base.cutoffDate.date(), QDate(2026, 3, 12));
        // The user has changed the day until which the rooms are held. Moving the arrival of a block must not replace
        // it.
        reservation.masterBase.cutoffDate.setDate({2026, 3, 11});
        reservation.rsvSrcList[0].rsvArrDate = reservation.rsvSrcList[0].rsvArrDate.addDays(-2);
        updateReservationFromBlocks(reservation);
        QCOMPARE(base.cutoffDate.date(), QDate(2026, 3, 11));
    }

    // Room numbers are only assigned to lines with the room type and days of the first one.
    void roomNumbersGoToMatchingLines()
    {
        SelectedRooms selection;
        for (const auto &[rmtype, day] : {std::pair("ST", 10), {"SU", 10}, {"ST", 11}, {"ST", 10}}) {
            ResrvListDto room;
            room.sta = StaySta::RESERVED;
            room.rmtype = rmtype;
            room.arr = QDate(2026, 3, day).startOfDay();
            room.dep = room.arr.addDays(1);
            room.name = QString::number(selection.rooms.size());
            selection.rooms << room;
        }
        selection.numbersToAssign = {"206", "208", "210"};
        QString assignedNumbers;
        for (const auto &room : selection.copyRoomsAndAssignNumbers())
            assignedNumbers += room.name + ':' + room.rmno + ' ';
        QCOMPARE(assignedNumbers, "0:206 3:208 ");
        // Two rooms have a number, but one of them was cancelled and isn't counted.
        selection.rooms[0].rmno = selection.rooms[1].rmno = "206";
        selection.rooms[1].sta = StaySta::CANCELLED;
        const auto count = countUncancelledRooms(selection.rooms);
        QCOMPARE(std::pair(count.withNumber, count.uncancelledRooms), std::pair(1, 3));
    }

    // The user has selected all rooms, but the action only sends some. Meanwhile, a colleague may have changed some.
    void colleaguesChangesOfSelectedRoomsAreFound()
    {
        const auto createRooms = [](const QString &idsNumbersAndNames) {
            QList<ResrvListDto> rooms;
            for (const auto &room : idsNumbersAndNames.split(u' ')) {
                rooms.emplaceBack().sta = StaySta::RESERVED;
                rooms.last().id = room.section(u':', 0, 0).toDouble();
                rooms.last().rmno = room.section(u':', 1, 1);
                rooms.last().name = room.section(u':', 2);
            }
            return rooms;
        };
        for (const auto &[selected, sent, isCancellation, current, isUnchanged] : {
                 std::tuple("11:703 0:", "11: 0:", false, "11:703 12:706 0:", true),
                 {"11:703 0:", "11: 0:", false, "11:709 12: 0:", false},
                 {"11:703 0:", "0:", false, "11:709 12: 0:", true},
                 {"0: 0:", "0: 0:", false, "11:703 12:706 0:", false},
                 {"11:703 0:", "11:703 0:", true, "0: 11:703", true},
                 {"11:703 0:", "11:703 0:", true, "11:703 0: 0:", false},
                 {"11:703:Guo", "11::Guo", false, "11:703:Eve", true},
                 {"11:703:Guo", "11:703:Guo", true, "11:703:Eve", false},
             }) {
            SelectedRooms selection;
            selection.rooms = createRooms(selected);
            selection.areAllRoomsSelectedAndReserved = true;
            QCOMPARE(selection.areUnchangedIn(createRooms(current), createRooms(sent), isCancellation), isUnchanged);
        }
    }

    // The server sorts the rooms again after each change, and colleagues change them, too. Still, each room must stay
    // in the line in which the user has seen it.
    void roomsStayInTheirLines()
    {
        // Format: id:number:name. A star after the name means that the room has a guest of its own, and not only the
        // booker's name. An exclamation mark means that the room was cancelled. A question mark means that this number
        // is pending; without a number, the server has chosen one.
        const auto parseRoomLines = [](const QString &text) {
            QList<RoomLine> lines;
            for (const auto &room : text.split(u' ', Qt::SkipEmptyParts)) {
                const auto parts = room.split(u':');
                auto &line = lines.emplaceBack();
                line.line = int(lines.size());
                line.sta = parts[2].endsWith(u'!') ? StaySta::CANCELLED : StaySta::RESERVED;
                line.id = parts[0].toDouble();
                line.rmno = parts[1];
                line.isNamed = parts[2].endsWith(u'*');
                line.isNumberPending = parts[2].endsWith(u'?');
                if (line.isNumberPending && !line.rmno.isEmpty())
                    line.assignedNumbers = {std::exchange(line.rmno, {})};
                line.name = QString(parts[2]).remove(QRegularExpression("[*!?]"));
            }
            return lines;
        };
        for (const auto &[typed, server, shown] : {
                 // The user has typed a name into the last line, and a colleague has entered the guest of another room.
                 std::tuple("0:: 0:: 0::Anna*", "12::Anna 11::Eve 0::", "1=0:: 2=11::Eve* 3=12::Anna*"),
                 // The user has typed a number for the second room, and the server has added the booker's name.
                 {"0:: 0:706: 0::", "11:703:Guo 12:706:Guo 0::", "1=0:: 2=12:706:Guo 3=11:703:Guo"},
                 // The user has selected three lines, but the server had only two free rooms.
                 {"0::? 0::? 0::? 0::", "11:703:Guo 12:706:Guo 0:: 0::", "1=11:703:Guo 2=12:706:Guo 3=0:: 4=0::"},
                 // Colleagues have added rooms before and after the user has assigned room 706.
                 {"0:: 0:706:? 0:: 0::", "11:703:Eve 12:706:Guo 13:709:Guo 0::",
                  "1=0:: 2=12:706:Guo 3=11:703:Eve* 4=13:709:Guo"},
                 // A colleague has added room 703, and the server has chosen 706 for the user.
                 {"0:: 0::? 0:: 0::", "11:703:Guo 12:706:Guo 0:: 0::", "1=0:: 2=12:706:Guo 3=0:: 4=11:703:Guo"},
                 // The server refuses to assign room 703, because a colleague has just done it.
                 {"0:703:? 0::", "11:703:Eve 0::", "1=0:: 2=11:703:Eve*"},
                 // The user has typed the number of a cancelled room for another room.
                 {"0:706: 11:706:Anna!", "11:706:Anna! 12:706:Guo", "1=12:706:Guo 2=11:706:Anna"},
                 // A colleague has removed the number of room 703.
                 {"11:703:Guo 12:706:Anna*", "12:706:Anna 0::", "1=0:: 2=12:706:Anna*"},
                 // The name Anna wasn't saved, so the room still has the booker's name.
                 {"11:703:Anna* 12:706:Bert*", "11:703:Guo 12:706:Bert", "1=11:703:Guo 2=12:706:Bert*"},
                 // The booker is the guest of room 703. Room 706 has no guest yet, so the server returns the booker's
                 // name for it, too.
                 {"11:703:Guo* 12:706:Guo", "12:706:Guo 11:703:Guo", "1=11:703:Guo* 2=12:706:Guo"},
                 // A room was cancelled, and another one added.
                 {"11:703:Anna* 12:706:Bert*", "12:706:Bert 13:709:Cora", "1=13:709:Cora* 2=12:706:Bert*"},
                 {"", "12:703:Bert 11:706:Anna 0::", "1=11:706:Anna* 2=12:703:Bert* 3=0::"},
             }) {
            const auto rooms = parseRoomLines(server);
            QStringList found;
            for (const auto &line :
                 mergeServerRoomsIntoLines(parseRoomLines(typed), {rooms.begin(), rooms.end()}, "Guo"))
                found << QString("%1=%2:%3:%4%5")
                             .arg(line.line)
                             .arg(line.id.orZero())
                             .arg(line.rmno, line.name, line.isNamed ? "*" : "");
            QCOMPARE(found.join(u' '), shown);
        }
    }

    // While some rooms have no guest yet, the booker could be in any of them.
    void bookerOccupiesAtMostOneRoom()
    {
        for (const auto &[names, bookers] :
             {std::pair("Guo,Anna", ""), {"Guo,Anna,", "Guo"}, {"Guo,Anna,Guo", "Guo"}, {"Lily,Lily,Guo", "Lily"}}) {
            QList<ResrvListDto> rooms;
            for (const auto &name : QString(names).split(',')) {
                rooms.emplaceBack().sta = StaySta::RESERVED;
                rooms.last().name = name;
            }
            QCOMPARE(guestNamesWithSeveralRooms(rooms, "Guo").join(','), bookers);
        }
    }

    void centrallyBookedStaysCannotBeCancelled()
    {
        FMasterDto stay;
        stay.masterBase.arr = DateUtils::localTime().addDays(1);
        const auto refusalReasons = [&] {
            return cancellationRefusalReason(stay) + ' ' + earlyCheckInRefusalReason(stay);
        };
        stay.masterBase.crsNo = "C1";
        QCOMPARE(refusalReasons(), " ");
        setHotelOptions("reserve/allow_cancel_delete=F");
        QCOMPARE(refusalReasons(), "central_order_not_cancelled ");
        stay.masterSub.webClass = "TAOBAO_FACE";
        QCOMPARE(refusalReasons(), "credit_stay_not_cancelled credit_stay_not_early");
        stay.masterBase.arr = DateUtils::localTime();
        QCOMPARE(refusalReasons(), "credit_stay_not_cancelled ");
    }

    void longStayHasMinimumLength()
    {
        setBizDateAndTime("2026-03-10 00:00:00", "2026-03-10 12:00:00");
        setHotelOptions("walkin/room_long_min_days=7.5");
        insertCodeBaseRow(StaticConst::RATECODE_CATEGROY, "L", RateFlag::LONG_STAY);
        FMasterDto reservation;
        for (const int nights : {7, 6}) {
            RsvSrc block;
            block.rsvArrDate = DateUtils::bizDate;
            block.rsvDepDate = block.rsvArrDate.addDays(nights);
            block.ratecodeCategory = "L";
            reservation.rsvSrcList.append(block);
        }
        QCOMPARE(validateBlock(reservation, 0).field, "rmtype");
        QCOMPARE(validateBlock(reservation, 1).field, "nights");
    }

    void partyChangeIsValidatedPerStay_data()
    {
        QTest::addColumn<QString>("stay"); // status, rate category, special case
        QTest::addColumn<BatchStayChangeValues>("change");
        QTest::addColumn<QString>("fault");
        QTest::addColumn<QString>("result"); // departure, rate and reason
        const QDate today(2026, 3, 10);
        const auto addRow = [](const char *name, const char *stay, const BatchStayChangeValues &change,
                               const char *fault,
                               const char *result = "") { QTest::newRow(name) << stay << change << fault << result; };
        const char *refusal = "stay_keeps_agreed";
        addRow("longer, with the guest's own departure time", "I R", {.dep = today.addDays(3)}, "",
               "03-13 14:30 388.00 ");
        addRow("departure today", "I R", {.dep = today}, "", "03-10 14:30 388.00 ");
        addRow("departure yesterday", "I R", {.dep = today.addDays(-1)}, "departure_past");
        addRow("departure before the arrival", "R R", {.dep = today.addDays(1)}, "outhotel_no_lg_inlivetime");
        addRow("departure on the day of arrival", "R R", {.dep = today.addDays(2)}, "outhotel_no_lg_inlivetime");
        addRow("discount with a reason", "I R", {.realRate = 300, .dscReason = "VIP"}, "", "03-12 14:30 300.00 VIP");
        addRow("discount without a reason", "I R", {.realRate = 300}, "houseprice_modify_choice_reason");
        addRow("the price of the rate code", "I R", {.realRate = 388, .dscReason = "VIP"}, "", "03-12 14:30 388.00 ");
        addRow("complimentary stay", "I O", {.realRate = 300, .dscReason = "VIP"}, refusal);
        addRow("price agreed with the booking centre", "R R crs", {.realRate = 300, .dscReason = "VIP"}, refusal);
        addRow("dates of a central booking", "R R crs", {.dep = today.addDays(5)}, "", "03-15 14:30 388.00 ");
        addRow("a credit stay", "I R credit", {.dep = today.addDays(5)}, refusal);
        addRow("day use", "I R hours", {.dep = today.addDays(5)}, refusal);
        addRow("departed guest", "O R", {.dep = today.addDays(5)}, refusal);
    }
    void partyChangeIsValidatedPerStay()
    {
        setBizDateAndTime("2026-03-10", "2026-03-10 15:00");
        setHotelOptions("reserve/crs_reserve_type_modify=F");
        insertCodeBaseRow(StaticConst::RATECODE_CATEGROY, "R", RateFlag::RACK);
        insertCodeBaseRow(StaticConst::RATECODE_CATEGROY, "O", RateFlag::FREE);
        QFETCH(QString, stay);
        const auto facts = stay.split(u' ');
        FMasterDto guest;
        auto &base = guest.masterBase;
        base.id = 7;
        base.sta = facts[0];
        base.ratecodeCategory = facts[1];
        base.arr = DateUtils::parseDateString(facts[0] == "R" ? "2026-03-12 18:00:00" : "2026-03-09 18:00:00");
        base.dep = DateUtils::parseDateString(facts[0] == "R" ? "2026-03-14 14:30:00" : "2026-03-12 14:30:00");
        base.negoRate = base.realRate = 388;
        base.rsvClass = facts.value(2) == "hours" ? StayClass::DAY_USE : StayClass::ORDINARY;
        base.crsNo = facts.value(2) == "crs" ? "C1" : "";
        guest.masterSub.webClass = facts.value(2) == "credit" ? "TAOBAO_FACE" : "";
        QFETCH(BatchStayChangeValues, change);
        QFETCH(QString, fault);
        const auto error = change.refusalReason(guest);
        QVERIFY2(error == fault || (!fault.isEmpty() &&
                                    error == Language::text(fault, DateUtils::formatDate(change.dep.startOfDay()))),
                 qPrintable(error));
        if (!fault.isEmpty())
            return;
        change.applyTo(guest);
        QTEST(QStringList({DateUtils::format(base.dep, "MM-DD JJ:NN"), base.realRate.toString(), base.dscReason})
                  .join(' '),
              "result");
    }

    void reservationsAreGroupedInList()
    {
        const auto createListRow = [](int source, int reservation, const char *sta, int rooms, double charge) {
            return QVariantMap{{"rsvSrcId", source}, {"rsvId", reservation}, {"sta", sta},  {"rmnum", rooms},
                               {"charge", charge},   {"pay", 10.1},          {"rsvNo", "R"}};
        };
        const auto groups = setDetailGrid({createListRow(0, 7, "R", 4, 10.1), createListRow(1, 7, "I", 1, 30.3),
                                           createListRow(2, 7, "R", 2, 0), createListRow(3, 7, "R", 1, 0),
                                           createListRow(0, 8, "R", 1, 0), createListRow(4, 9, "R", 1, 0)});
        QCOMPARE(groups.size(), 1);
        QCOMPARE(value(groups[0], "info").toString(), "3:1:0");
        QCOMPARE(value(groups[0], "balance").toString(), "0.00");
        const auto children = value(groups[0], "children").toList();
        QCOMPARE(children.size(), 3);
        QCOMPARE(value(children[2], "sta").toString(), "I");
    }
};

QTEST_GUILESS_MAIN(StayRulesTest)
#include "stay_rules.moc"
