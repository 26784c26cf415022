#include "screens/stay/saving/expected_stays.h"

#include "base/date_utils.h"
#include "hotel/guest/guest_matching.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_service.h"
#include "hotel/system/system_service.h"
#include "remote/service.h"
#include "remote/with_timeout.h"

namespace {

using StayIds = QList<double>;

bool isDueOrJustArrived(const MasterBase &base)
{
    const auto days = FrontDesk::CalendarAndBusinessDate::current();
    if (base.sta == StaySta::RESERVED)
        return base.arr.date() <= days.today;
    const bool hadReservation = base.rsvId.orZero() > 0;
    // Until the night audit, yesterday is still the business date, and its arrivals count, too.
    return base.sta == StaySta::IN_HOUSE && hadReservation && base.arr.date() >= days.businessDate;
}

// Adds those of the guests that isDueOrJustArrived() accepts, unless `rows` already contains their stays.
void appendDueOrArrivedGuests(QVariantList &rows, const QList<FMasterDto> &guests)
{
    for (const auto &guest : guests) {
        const auto isSameStay = [&guest](const QVariant &row) {
            return value(row, "id").toDouble() == guest.masterBase.id;
        };
        if (!isDueOrJustArrived(guest.masterBase) || std::ranges::any_of(rows, isSameStay))
            continue;
        auto guestAndStayFields = toMap(QVariant::fromValue(guest.masterGuest));
        guestAndStayFields.insert(toMap(QVariant::fromValue(guest.masterBase))); // its id replaces that of the guest
        rows << guestAndStayFields;
    }
}

// Loads the stays one after the other, and adds their guests to `previousRows`. Stops if the user cancels the search.
void fetchAndFilterDueOrArrivedStays(StayIds stays, const QVariantList &previousRows,
                                     const std::shared_ptr<bool> &isCancelledByUser,
                                     const Callback<QVariantList> &found)
{
    if (*isCancelledByUser)
        return;
    if (stays.isEmpty())
        return found(previousRows);
    const auto id = stays.takeFirst();
    const auto handleStay = [=](const std::optional<FMasterDto> &stay) {
        auto rows = previousRows;
        if (stay)
            appendDueOrArrivedGuests(rows, QList<FMasterDto>{*stay} + stay->masterLiveList);
        fetchAndFilterDueOrArrivedStays(stays, rows, isCancelledByUser, found);
    };
    const auto skipStay = [handleStay](const Fault &) { handleStay(std::nullopt); };
    FMasterFacadeService::findByMasterId(id, {found, handleStay}, {found, skipStay});
}

// Returns what the server can search for: ID numbers, and names that the user has typed in Latin letters.
QStringList searchTextsForGuests(const FMasterDto &walkIn)
{
    QStringList texts;
    for (const auto &guest : QList<FMasterDto>{walkIn} + walkIn.masterLiveList) {
        const auto &person = guest.masterGuest;
        if (!person.idNo.isEmpty())
            texts << person.idNo;
        const bool hasFirstAndLastName = person.name.contains(u' ');
        if (GuestMatching::hasLatinLetters(person.name) && hasFirstAndLastName)
            texts << GuestMatching::normalizedSpellings(person.name);
    }
    texts.removeDuplicates();
    return texts;
}

using StayIdsCallback = std::function<void(const StayIds &ids)>;

// Searches a list of the front desk for names that match those of the walk-in.
void findInStayList(StayLists::List list, const MasterQueryDto &query, const FMasterDto &walkIn, const QObject *owner,
                    const StayIdsCallback &found)
{
    const auto returnMatches = [=](const Container &stays) {
        StayIds ids;
        for (const auto &row : stays.results) {
            const QVariantMap guest{{"name", value(row, "username")}};
            const bool hasMatchingName = !FrontDesk::findReservationsForWalkIn(walkIn, {guest}).isEmpty();
            const auto stayId = value(row, "accnt").toDouble();
            if (hasMatchingName)
                ids << stayId;
        }
        found(ids);
    };
    const auto returnNothing = [found](const Fault &) { found(StayIds()); };
    constexpr int firstPage = 1, allRows = 0;
    const QString defaultOrder;
    // In spite of its name, this request returns any list of stays, and not only reservations.
    FMasterFacadeService::listReserve1WithBusyCursor(query, firstPage, allRows, StayLists::serverListNumber(list),
                                                     defaultOrder, {owner, returnMatches}, {owner, returnNothing});
}

// Lets the server search for an ID number or a name.
void findWithServerSearch(const QString &text, const QObject *owner, const StayIdsCallback &found)
{
    constexpr int maxSearchTime = 4000; // milliseconds, because the guest is waiting at the desk
    const auto returnOnce = callbackWithDefaultOnTimeout(maxSearchTime, Callback<StayIds>(owner, found));
    const auto returnMatches = [returnOnce](const std::optional<SmartDto> &answer) {
        StayIds ids;
        const auto foundStays = answer ? answer->lm : QVariantList();
        for (const auto &row : foundStays)
            ids << value(row, "masterId").toDouble();
        returnOnce(ids);
    };
    const auto returnNothing = [returnOnce](const Fault &) { returnOnce(StayIds()); };
    SystemFacadeService::findSearchCondition(text, {owner, returnMatches}, {owner, returnNothing});
}

} // namespace

// Searches in two ways, because neither finds all stays. The names in the lists of reservations and current stays are
// compared with those of the walk-in. The server's search also finds ID numbers, and Chinese names that the user has
// typed in Latin letters. Then all stays that were found are loaded and compared with the walk-in.
void fetchStaysMatchingWalkIn(const FMasterDto &walkIn, const Callback<QVariantList> &found)
{
    // The window is blocked until `returnMatches` has run. If the user cancels the search, `found` isn't called. An
    // empty result would mean that there is no reservation, and the guest would be checked in.
    const auto isCancelledByUser = std::make_shared<bool>(false);
    const auto windowBlock = Service::createWindowBlockingToken({found, [=] { *isCancelledByUser = true; }});
    const auto returnMatches = releaseAfter(
        windowBlock, [=](const QVariantList &stays) { found(FrontDesk::findReservationsForWalkIn(walkIn, stays)); });
    struct Replies
    {
        qsizetype missing; // number of searches that haven't finished yet
        StayIds stayIds{};
    };
    const auto searchTexts = searchTextsForGuests(walkIn);
    constexpr int searchedLists = 2; // reservations and current stays
    const auto replies = std::make_shared<Replies>(Replies{.missing = searchedLists + searchTexts.size()});
    const QVariantList noRowsYet;
    const auto handleFoundStays = [=](const StayIds &ids) {
        for (const auto id : ids)
            if (!replies->stayIds.contains(id))
                replies->stayIds << id;
        --replies->missing;
        if (replies->missing == 0)
            fetchAndFilterDueOrArrivedStays(replies->stayIds, noRowsYet, isCancelledByUser, {found, returnMatches});
    };

    MasterQueryDto dueQuery, inHouseQuery;
    dueQuery.sta = StaySta::RESERVED;
    dueQuery.arrEnd = DateUtils::serverTime().date().endOfDay(); // latest arrival
    inHouseQuery.sta = StaySta::IN_HOUSE;
    inHouseQuery.arr = DateUtils::bizDate.value(); // earliest arrival
    findInStayList(StayLists::Reservations, dueQuery, walkIn, found.owner(), handleFoundStays);
    findInStayList(StayLists::InHouseAndDeparted, inHouseQuery, walkIn, found.owner(), handleFoundStays);
    for (const auto &text : searchTexts)
        findWithServerSearch(text, found.owner(), handleFoundStays);
}
