#include "hotel/stay/front_desk.h"

#include "base/date_utils.h"
#include "base/record.h"
#include "base/text/language.h"
#include "hotel/guest/guest_matching.h"
#include "hotel/guest/guest_registration.h"
#include "local/codes/code_lists.h"
#include "local/language_util.h"

namespace {

QDate readDateFromRow(const QVariant &row, const char *field) { return value(row, field).toDateTime().date(); }

// The row of a reservation only counts the rooms without a number, so the count is 0 if all rooms have one. Each room
// with a number has a row of its own, with the count 1.
int roomCount(const QVariant &row) { return value(row, "rmnum").toInt(); }

bool isBetweenMidnightAndNightAudit(const FrontDesk::CalendarAndBusinessDate &days)
{
    return days.today > days.businessDate;
}

} // namespace

namespace FrontDesk {

DailyList dailyListShownOnHomeScreen = DueToArrive;

CalendarAndBusinessDate CalendarAndBusinessDate::current()
{
    return {DateUtils::serverTime().date(), DateUtils::bizDate.value().date()};
}

QVariantList selectRowsForDailyList(DailyList list, const QVariantList &rows, const CalendarAndBusinessDate &days,
                                    bool withPreviousDay)
{
    const auto belongsToList = [&](const QVariant &row) {
        const auto arrival = readDateFromRow(row, "arr"), departure = readDateFromRow(row, "dep");
        const auto status = value(row, "sta").toString();
        switch (list) {
        case DueToArrive: {
            const bool isDue = arrival == days.today || (withPreviousDay && arrival == days.businessDate);
            // If a guest doesn't come, the night audit changes the status of the reservation to "no-show". So if a
            // reservation for an earlier day is still in the list, a user has restored it, and its guest is expected.
            const bool isRestored = arrival < days.today && arrival < days.businessDate;
            const bool isExpected = isWholeReservationRow(row)
                                        ? status != StaySta::CANCELLED && status != StaySta::NO_SHOW
                                        : status == StaySta::RESERVED;
            return arrival.isValid() && (isDue || isRestored) && roomCount(row) > 0 && isExpected;
        }
        case DueToLeave:
            return departure.isValid() && departure <= days.today && roomCount(row) > 0 && status == StaySta::IN_HOUSE;
        case Arrived:
            return arrival.isValid() && arrival == days.today && !isWholeReservationRow(row) &&
                   status == StaySta::IN_HOUSE;
        case Departed:
            return departure.isValid() && departure == days.today && !isWholeReservationRow(row) &&
                   (status == StaySta::CHECKED_OUT || status == StaySta::LEFT_ACCOUNT_OPEN);
        }
        return false; // not reached
    };
    QVariantList shown;
    std::copy_if(rows.begin(), rows.end(), std::back_inserter(shown), belongsToList);
    return shown;
}

int countRoomsOrStaysInList(DailyList list, const QVariantList &rows)
{
    if (list != DueToArrive)
        return int(rows.size());
    return std::accumulate(rows.begin(), rows.end(), 0,
                           [](int sum, const QVariant &row) { return sum + roomCount(row); });
}

int countRoomsExpectedYesterday(const QVariantList &arrivals, const CalendarAndBusinessDate &days)
{
    if (!isBetweenMidnightAndNightAudit(days))
        return 0;
    return std::accumulate(arrivals.begin(), arrivals.end(), 0, [&](int sum, const QVariant &row) {
        return readDateFromRow(row, "arr") == days.businessDate ? sum + roomCount(row) : sum;
    });
}

QVariantList removeArrivalsExpectedYesterday(QVariantList arrivals, const CalendarAndBusinessDate &days)
{
    if (isBetweenMidnightAndNightAudit(days))
        arrivals.removeIf([&](const QVariant &row) { return readDateFromRow(row, "arr") == days.businessDate; });
    return arrivals;
}

QDateTime latestArrivalInRows(const QVariantList &rows)
{
    QDateTime latestDate;
    for (const auto &row : rows)
        if (const auto arrival = value(row, "arr").toDateTime(); !latestDate.isValid() || arrival > latestDate)
            latestDate = arrival;
    return latestDate;
}

QString checkInBeforeArrivalDateQuestion(const QDate &arrival, const CalendarAndBusinessDate &days)
{
    return arrival.isValid() && arrival > days.today
               ? Language::text("check_in_early", DateUtils::formatDate(arrival.startOfDay()))
               : QString();
}

QString noLongerExpectedMessage(const QString &guestName, const QString &sta)
{
    return Language::text("stay_not_expected", guestName, stayStatusText(QVariantMap{{"sta", sta}}));
}

QString changedDepartureOrPriceQuestion(const MasterBase &quoted, const MasterBase &current)
{
    // The check-in sets the arrival in `current` to the current time.
    const bool wasFormOpenedBeforeMidnight = current.arr.date() != quoted.arr.date();
    // The guest was told a price that includes the first night. If the night audit has closed this day since, the stay
    // begins a day later, and this price isn't valid any more.
    const bool isFirstNightOver = DateUtils::bizDate.value().date() > quoted.arr.date();
    const bool isQuoteValid =
        current.dep.date() == quoted.dep.date() && current.realRate == quoted.realRate && !isFirstNightOver;
    if (!wasFormOpenedBeforeMidnight || isQuoteValid)
        return {};
    return Language::text("check_in_next_day", DateUtils::formatDate(current.dep), current.realRate,
                          DateUtils::dayDifference(current.arr, current.dep));
}

static bool hasSameIdNoOrName(const MasterGuest &booked, const MasterGuest &guest)
{
    if (!booked.idNo.isEmpty() && booked.idNo == guest.idNo)
        return true;
    // A renewed passport has another number, so the names can still match. But the number of a Chinese ID card never
    // changes. Only these numbers contain the date of birth.
    const bool hasChineseIdCard = MasterUtil::birthDateFromIdNo(guest).isValid();
    const bool isOtherPerson = !booked.idNo.isEmpty() && hasChineseIdCard;
    return !isOtherPerson && GuestMatching::isSameName(booked, guest);
}

static bool hasPartlySameName(const MasterGuest &booked, const MasterGuest &guest)
{
    const bool haveDifferentDocuments = !booked.idNo.isEmpty() && !guest.idNo.isEmpty();
    return !haveDifferentDocuments && GuestMatching::isPartialNameOf(booked, guest);
}

QVariantList findReservationsForWalkIn(const FMasterDto &walkIn, const QVariantList &reserved)
{
    const auto guests = QList<FMasterDto>{walkIn} + walkIn.masterLiveList;
    const auto findMatches = [&](bool (*isMatch)(const MasterGuest &booked, const MasterGuest &guest)) {
        QVariantList matches;
        for (const auto &stay : reserved) {
            const auto booked = toRecord<MasterGuest>(stay);
            const auto isBookedGuest = [&](const FMasterDto &guest) { return isMatch(booked, guest.masterGuest); };
            if (std::ranges::any_of(guests, isBookedGuest))
                matches << stay;
        }
        return matches;
    };
    const auto fullMatches = findMatches(hasSameIdNoOrName);
    return fullMatches.isEmpty() ? findMatches(hasPartlySameName) : fullMatches;
}

bool isArrivalOverdue(const QVariant &row, const CalendarAndBusinessDate &days)
{
    const auto arrival = readDateFromRow(row, "arr");
    return arrival.isValid() && arrival < days.today;
}

bool isWholeReservationRow(const QVariant &row)
{
    const auto id = value(row, "accnt").toDouble(), idOfReservation = value(row, "rsvId").toDouble();
    return id == idOfReservation;
}

QString stayPeriodText(const QVariant &row)
{
    return DateUtils::format(value(row, "arr"), DateUtils::MM_DD) + u'/' +
           DateUtils::format(value(row, "dep"), DateUtils::MM_DD);
}

QVariantList mergeRowsOfRoomSharers(const QVariantList &guests)
{
    const auto fieldText = [](const QVariant &row, const char *field) { return value(row, field).toString(); };
    // Guests with the same main guest share a room.
    const auto haveSameMainGuest = [&](const QVariant &a, const QVariant &b) {
        return fieldText(a, "masterId") == fieldText(b, "masterId");
    };
    QVariantList rows;
    for (const auto &guest : guests) {
        const auto rmno = fieldText(guest, "rmno");
        const bool hasRowForMainGuest =
            std::any_of(rows.begin(), rows.end(), [&](const QVariant &row) { return haveSameMainGuest(row, guest); });
        if (hasRowForMainGuest && !rmno.isEmpty()) // guests without a room number keep rows of their own
            continue;
        QStringList names{fieldText(guest, "name")};
        for (const auto &other : guests) {
            const bool sharesRoom =
                !rmno.isEmpty() && fieldText(other, "rmno") == rmno && haveSameMainGuest(guest, other);
            if (sharesRoom && fieldText(other, "id") != fieldText(guest, "id"))
                names << fieldText(other, "name");
        }
        auto row = guest.toMap();
        row["name"] = names.join(u';');
        rows << row;
    }
    return rows;
}

QString stayTypeText(const QVariant &row)
{
    static const QHash<QString, QString> names{{StayClass::ORDINARY, "simple_m_fit" /* "Individual" */},
                                               {StayClass::GROUP, "group"},
                                               {StayClass::DAY_USE, "hourroom" /* "Day use" */},
                                               {StayClass::HOUSE_ACCOUNT, "exp_account"}};
    const auto code = value(row, "rsvClass").toString();
    return names.contains(code) ? Language::text(names[code]) : code;
}

// Returns a QVariant, as some tables require.
QVariant stayStatusText(const QVariant &row)
{
    static const QHash<QString, QString> names{{StaySta::RESERVED, "resrv_sta_reserved"},
                                               {StaySta::IN_HOUSE, "resrv_sta_in_house"},
                                               {StaySta::CANCELLED, "resrv_sta_cancelled"},
                                               {StaySta::NO_SHOW, "resrv_sta_no_show"},
                                               {StaySta::CHECKED_OUT, "resrv_sta_left"},
                                               {StaySta::LEFT_ACCOUNT_OPEN, "resrv_sta_left"},
                                               {StaySta::LEFT_ACCOUNT_OPEN_ALIAS, "resrv_sta_left"}};
    const auto baseOfStay = value(row, "masterBase"); // only a whole stay has it, not a row of a list
    const auto code = value(baseOfStay.isValid() ? baseOfStay : row, "sta").toString();
    return names.contains(code) ? Language::text(names[code]) : code;
}

QString roomTypeText(const QVariant &row)
{
    const auto code = value(row, "rmtype").toString();
    for (const auto &type : LocalDBUtil::getRoomType())
        if (type.code == code)
            return LanguageUtil::localizedName(type.descript, type.descriptEn);
    return code;
}

QString phoneAndCompanyText(const QVariant &row)
{
    QStringList parts{value(row, "mobile").toString(), value(row, "companyName").toString()};
    parts.removeAll({}); // empty texts
    return parts.join(" / ");
}

Money balance(const QVariant &row)
{
    return Money(value(row, "charge").toDouble()) - Money(value(row, "pay").toDouble());
}

} // namespace FrontDesk
