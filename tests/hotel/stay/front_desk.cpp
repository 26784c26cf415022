#include "hotel/stay/front_desk.h"
#include "base/date_utils.h"
#include "base/record.h"
#include "base/text/language.h"
#include "code_fixtures.h"
#include "hotel/reservation/grouped_reservations.h"
#include "hotel/stay/day_use.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_parts.h"

#include <QtTest>

using namespace FrontDesk;
using namespace StaySta;

namespace {

const QDate today(2024, 3, 10);

// Names for the last argument of selectRowsForDailyList().
enum PreviousDay : bool { WithoutPreviousDay, WithPreviousDay };

// `arrives` and `leaves` are days from today. If `reservation` is 0, the stay doesn't belong to a reservation.
QVariantMap createStayListRow(int arrives, int leaves, const QString &status, int rooms = 1, int reservation = 0)
{
    return {{"accnt", 7},
            {"rsvId", reservation},
            {"arr", today.addDays(arrives).startOfDay().addSecs(14 * 3600)},
            {"dep", today.addDays(leaves).startOfDay().addSecs(12 * 3600)},
            {"sta", status},
            {"rmnum", rooms}};
}

} // namespace

class FrontDeskTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void arrivalsAndDeparturesAreFiltered_data()
    {
        QTest::addColumn<QVariantMap>("row");
        QTest::addColumn<QString>("lists");
        QTest::addRow("due in") << createStayListRow(0, 1, RESERVED) << "in";
        QTest::addRow("due in last night") << createStayListRow(-1, 1, RESERVED) << "in";
        QTest::addRow("a reinstated no-show") << createStayListRow(-2, 1, RESERVED) << "in";
        QTest::addRow("due in tomorrow") << createStayListRow(1, 2, RESERVED) << "";
        QTest::addRow("reservation whose rooms arrive") << createStayListRow(0, 1, IN_HOUSE, 2, 7) << "in";
        QTest::addRow("cancelled reservation") << createStayListRow(0, 1, CANCELLED, 1, 7) << "";
        QTest::addRow("reservation without rooms") << createStayListRow(0, 1, RESERVED, 0, 7) << "";
        QTest::addRow("room that arrived") << createStayListRow(0, 1, IN_HOUSE, 1, 3) << "arrived";
        QTest::addRow("day use") << createStayListRow(0, 0, IN_HOUSE) << "out arrived";
        QTest::addRow("overdue departure") << createStayListRow(-3, -1, IN_HOUSE) << "out";
        QTest::addRow("departed today") << createStayListRow(-2, 0, CHECKED_OUT) << "left";
        QTest::addRow("departed with a balance") << createStayListRow(-2, 0, LEFT_ACCOUNT_OPEN) << "left";
        QTest::addRow("departed yesterday") << createStayListRow(-2, -1, CHECKED_OUT) << "";
        QTest::addRow("without dates") << QVariantMap{{"accnt", 7}, {"sta", RESERVED}, {"rmnum", 1}} << "";
    }
    void arrivalsAndDeparturesAreFiltered()
    {
        QFETCH(QVariantMap, row);
        QStringList lists;
        const QStringList names{"in", "out", "arrived", "left"};
        for (int list = 0; list < dailyListCount; ++list)
            if (!selectRowsForDailyList(DailyList(list), {row}, {today, today.addDays(-1)}).isEmpty())
                lists << names[list];
        QTEST(lists.join(' '), "lists");
    }

    void arrivalsOfPreviousDayCanBeHidden()
    {
        const QVariantList rows{createStayListRow(-1, 1, RESERVED, 3), createStayListRow(0, 1, RESERVED, 2)};
        const CalendarAndBusinessDate beforeAudit{today, today.addDays(-1)}, afterAudit{today, today};
        QCOMPARE(countRoomsExpectedYesterday(rows, beforeAudit), 3);
        QCOMPARE(countRoomsOrStaysInList(DueToArrive,
                                         selectRowsForDailyList(DueToArrive, rows, beforeAudit, WithPreviousDay)),
                 5);
        QCOMPARE(countRoomsOrStaysInList(DueToArrive,
                                         selectRowsForDailyList(DueToArrive, rows, beforeAudit, WithoutPreviousDay)),
                 2);
        QCOMPARE(countRoomsExpectedYesterday(rows, afterAudit), 0);
        QCOMPARE(countRoomsOrStaysInList(DueToArrive,
                                         selectRowsForDailyList(DueToArrive, rows, afterAudit, WithoutPreviousDay)),
                 5); // yesterday's rows are guests who didn't come, but whose reservations were restored
        // The night audit closes the business day. If it runs before midnight, the business date is already tomorrow's.
        QCOMPARE(countRoomsExpectedYesterday(rows, {today.addDays(-1), today}), 0);
        QCOMPARE(removeArrivalsExpectedYesterday(rows, beforeAudit), rows.mid(1));
        QCOMPARE(removeArrivalsExpectedYesterday(rows, afterAudit), rows);
    }

    // After midnight, guests of the previous day can still arrive until the night audit closes that day.
    void earlyCheckInNeedsConfirmation()
    {
        Language::setLocale("en_US");
        const CalendarAndBusinessDate days{today, today.addDays(-1)};
        const auto questionFor = [&](const QVariantList &rows) {
            return checkInBeforeArrivalDateQuestion(latestArrivalInRows(rows).date(), days);
        };
        QCOMPARE(questionFor({createStayListRow(-1, 1, RESERVED), createStayListRow(0, 1, RESERVED)}), "");
        QCOMPARE(questionFor({}), "");
        const auto question = questionFor(
            {createStayListRow(0, 9, RESERVED), createStayListRow(6, 9, RESERVED), createStayListRow(2, 9, RESERVED)});
        QVERIFY2(question.contains(DateUtils::formatDate(today.addDays(6).startOfDay())), qPrintable(question));
    }

    // The form was opened before midnight, and the guest was told a price. After midnight, the stay begins on another
    // day.
    void changedPriceAfterMidnightNeedsConfirmation()
    {
        Language::setLocale("en_US");
        MasterBase quoted;
        quoted.arr = today.startOfDay();
        quoted.dep = today.addDays(1).startOfDay();
        quoted.realRate = 388;
        auto now = quoted;
        now.realRate = 427;
        QCOMPARE(changedDepartureOrPriceQuestion(quoted, now), ""); // the user has changed the price, not the dates
        now.arr = now.arr.addDays(1);
        QVERIFY2(changedDepartureOrPriceQuestion(quoted, now).contains("427"),
                 qPrintable(changedDepartureOrPriceQuestion(quoted, now)));
        now.realRate = quoted.realRate;
        QCOMPARE(changedDepartureOrPriceQuestion(quoted, now), "");
        const auto restore = qScopeGuard([day = DateUtils::bizDate.value()] { DateUtils::bizDate = day; });
        DateUtils::bizDate = now.arr;
        QVERIFY2(changedDepartureOrPriceQuestion(quoted, now).contains("nights 0"),
                 qPrintable(changedDepartureOrPriceQuestion(quoted, now)));
    }

    void groupsAreFilteredByState()
    {
        const auto createGroup = [](const QString &sta, const QStringList &rooms) {
            QVariantList children;
            for (const auto &room : rooms)
                children << QVariantMap{{"sta", room}};
            return QVariant(QVariantMap{{"sta", sta}, {"children", children}});
        };
        const QVariantList groups{createGroup(RESERVED, {RESERVED, IN_HOUSE}), createGroup(IN_HOUSE, {IN_HOUSE}),
                                  createGroup(RESERVED, {RESERVED})};
        QCOMPARE(MivoUtil::filterByReservationAndRoomStatus(groups, "", ""), groups);
        QCOMPARE(MivoUtil::filterByReservationAndRoomStatus(groups, RESERVED, ""),
                 QVariantList({groups[0], groups[2]}));
        QCOMPARE(MivoUtil::filterByReservationAndRoomStatus(groups, "", IN_HOUSE),
                 QVariantList({createGroup(RESERVED, {IN_HOUSE}), groups[1]}));
    }

    void sharersAreMergedIntoOneRow()
    {
        const auto createGuestRow = [](int id, int stay, const char *room, const char *name) {
            return QVariantMap{{"id", id}, {"masterId", stay}, {"rmno", room}, {"name", name}};
        };
        const auto rows =
            mergeRowsOfRoomSharers({createGuestRow(1, 1, "201", "Ann"), createGuestRow(2, 1, "201", "Bob"),
                                    createGuestRow(3, 3, "", "Cid"), createGuestRow(4, 3, "", "Dee")});
        QStringList names;
        for (const auto &row : rows)
            names << row.toMap()["name"].toString();
        QCOMPARE(names, QStringList({"Ann;Bob", "Cid", "Dee"}));
    }

    // The row of a reservation can stand for several rooms, which the server lists one by one.
    void selectedRowsStandForReservedRooms()
    {
        QList<ResrvListDto> rooms;
        for (const auto &[id, block] : {std::pair(0, "7"), {0, "7"}, {31, "7"}, {0, "7"}, {32, "8"}}) {
            rooms.emplaceBack();
            rooms.last().id = id;
            rooms.last().masterRsvSrcId = QLatin1String(block);
        }
        const QVariantMap reservation{{"rsvType", "reserve"}, {"rsvSrcId", "7"}, {"rmnum", 3}};
        const QVariantMap guest{{"rsvType", "master"}, {"accnt", 32}};
        const QVariantMap unsupportedRow{{"rsvType", ""}};
        const auto selection = StayLists::findSelectedReservedRooms({reservation, unsupportedRow, guest}, rooms);
        QCOMPARE(selection.rooms.size(), 4);
        QCOMPARE(selection.rooms.last().id, Num(32));
        QVERIFY(selection.hasUnsupportedRow);

        // Rooms that still need a number are selected before those that have one.
        rooms[0].rmno = "209";
        QCOMPARE(StayLists::findSelectedReservedRooms({reservation}, rooms).rooms.first().rmno, "");
    }

    void reservationBlockIdHasNoExponent()
    {
        QCOMPARE(StayLists::reservationBlockId(QVariantMap{{"rsvSrcId", 100000.}}), "100000");
    }

    void reservationWithAssignedRoomsIsRecognized()
    {
        // The reservation has three rooms, and a number was assigned to none or two of them.
        for (const int numberedRooms : {0, 2})
            QCOMPARE(StayLists::isReservationWithAssignedRooms(QVariantMap{
                         {"accnt", 4}, {"rsvId", 4}, {"sta", RESERVED}, {"rooms", 3}, {"rmnum", 3 - numberedRooms}}),
                     numberedRooms > 0);
    }

    void batchEditSkipsDayUsesReservationsAndDepartedGuests()
    {
        const QVariantMap stay{{"accnt", 5}, {"rsvId", 4}, {"sta", IN_HOUSE}, {"username", "Lin"}, {"realRate", 88}};
        auto dayUse = stay, reservation = stay, departed = stay;
        dayUse["rsvClass"] = StayClass::DAY_USE;
        reservation["accnt"] = 4;
        departed["sta"] = CHECKED_OUT;
        const auto editableStays = StayLists::batchEditableStays({dayUse, stay, reservation, departed});
        QCOMPARE(editableStays.size(), 1);
        QCOMPARE(editableStays[0].name, "Lin");
        QCOMPARE(editableStays[0].realReat, Money(88));
    }

    void walkInFindsOwnReservation()
    {
        const struct
        {
            QStringList guests; // name/document number/name in Latin letters
            const char *expectedGuestName;
        } cases[] = {{{"BROWN EMMA/P1"}, "Emma Brown"},
                     {{"Nobody/P7"}, "Tom Wood"},
                     {{"Tom Wood/P8"}, "Tom Wood"}, // with a new passport
                     {{"Tom Wood/990101198001020012"}, ""},
                     {{"Tom Wood"}, "Tom Wood"},
                     {{"KIM YUNA/P2"}, "Ms Kim"},
                     {{"王晓明/P3/Wang Xiaoming"}, "Mr Wang"},
                     {{"李娜/P4"}, "李女士"},
                     {{"李娜/990101198803121226"}, "李女士"},
                     {{"李娜/99010119880312****"}, "李女士"},
                     {{"李强/990101198001020012"}, ""}, // a man, but 李女士 is a woman
                     {{"LINDA BERG/P5"}, ""},
                     {{"李伟/P6"}, "李伟"}, // the exact name comes before 李女士
                     {{"Ann Lee/P9", "KIM YUNA/P2"}, "Ms Kim"}};
        QVariantList reserved{QVariantMap{{"name", "Tom Wood"}, {"idNo", "P7"}}};
        for (const auto *name : {"", "李女士", "李伟", "Mr Li", "Emma Brown", "Ms Kim", "Mr Wang"})
            reserved << QVariantMap{{"name", name}, {"idNo", ""}};
        setHotelOption("profile", "cn_id_code", "01");
        for (const auto &[guests, expectedGuestName] : cases) {
            QList<FMasterDto> stays;
            for (const auto &guest : guests) {
                auto &person = stays.emplaceBack().masterGuest;
                person.idCode = "01";
                person.name = guest.section('/', 0, 0);
                person.idNo = guest.section('/', 1, 1);
                person.name2 = guest.section('/', 2, 2);
            }
            auto walkIn = stays.takeFirst();
            walkIn.masterLiveList = stays;
            QStringList names;
            for (const auto &stay : findReservationsForWalkIn(walkIn, reserved))
                names << value(stay, "name").toString();
            QCOMPARE(names.join(','), expectedGuestName);
        }
    }

    void dayUseReminderIsShownInTime()
    {
        const auto now = today.startOfDay().addSecs(3600);
        const auto rowLeavingIn = [&](int seconds) { return QVariantMap{{"dep", now.addSecs(seconds)}}; };
        const QVariantList rows{rowLeavingIn(600), rowLeavingIn(601), rowLeavingIn(-90), rowLeavingIn(30),
                                rowLeavingIn(-30)};
        QList<int> minutes;
        for (const auto &row : rows)
            minutes << DayUseShow::minutesUntilDeparture(row, now);
        QCOMPARE(minutes, QList<int>({10, 11, -1, 1, 0}));
        // "abc" is not a number, so the default of 10 minutes applies.
        QCOMPARE(DayUseShow::filterEndingDayUses(rows, now, "abc").size(), 4);
        QCOMPARE(DayUseShow::filterEndingDayUses(rows, now, "0").size(), 2);
    }
};

QTEST_GUILESS_MAIN(FrontDeskTest)
#include "front_desk.moc"
