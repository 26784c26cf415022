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
    return base.sta == StaySta::IN_HOUSE && hadReservation && base.arr.date() >= days.businessDate;
}

// Loads the stays one after the other, each with the other guests of its room, and adds those that isDueOrJustArrived()
// accepts to `previousRows`. Stops if the user cancels the search.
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
        for (const auto &guest : stay ? QList<FMasterDto>{*stay} + stay->masterLiveList : QList<FMasterDto>()) {
            const auto isSameStay = [&guest](const QVariant &row) {
                return value(row, "id").toDouble() == guest.masterBase.id;
            };
            if (!isDueOrJustArrived(guest.masterBase) || std::ranges::any_of(rows, isSameStay))
                continue;
            auto row = toMap(QVariant::fromValue(guest.masterGuest));
            row.insert(toMap(QVariant::fromValue(guest.masterBase)));
            rows << row;
        }
        fetchAndFilterDueOrArrivedStays(stays, rows, isCancelledByUser, found);
    };
    FMasterFacadeService::findByMasterId(id, {found, handleStay},
                                         {found, [handleStay](const Fault &) { handleStay({}); }});
}

} // namespace

// Searches in two ways, because neither finds all stays. The names in the lists of reservations and current stays are
// compared with those of the walk-in. The server's search also finds ID numbers, and Chinese names that the user has
// typed in Latin letters. Then all stays that were found are loaded and compared with the walk-in.
void fetchStaysMatchingWalkIn(const FMasterDto &walkIn, const Callback<QVariantList> &found)
{
    QStringList searchTexts;
    for (const auto &guest : QList<FMasterDto>{walkIn} + walkIn.masterLiveList) {
        const auto &person = guest.masterGuest;
        if (!person.idNo.isEmpty())
            searchTexts << person.idNo;
        if (GuestMatching::hasLatinLetters(person.name) && person.name.contains(u' '))
            searchTexts << GuestMatching::normalizedSpellings(person.name);
    }
    searchTexts.removeDuplicates();
    // If the user cancels the search, `found` isn't called. An empty result would mean that there is no reservation,
    // and the guest would be checked in.
    const auto isCancelledByUser = std::make_shared<bool>(false);
    const auto filterMatches =
        releaseAfter(Service::createWindowBlockingToken({found, [=] { *isCancelledByUser = true; }}),
                     [=](const QVariantList &stays) { found(FrontDesk::findReservationsForWalkIn(walkIn, stays)); });
    struct Answers
    {
        qsizetype missingReplies; // number of replies that haven't arrived yet
        StayIds stayIds{};
    };
    // Awaits a reply for each of the two lists and for each searched text.
    const auto addIds = [=, answers = std::make_shared<Answers>(Answers{2 + searchTexts.size()})](const StayIds &ids) {
        for (const auto id : ids)
            if (!answers->stayIds.contains(id))
                answers->stayIds << id;
        if (--answers->missingReplies == 0)
            fetchAndFilterDueOrArrivedStays(answers->stayIds, {}, isCancelledByUser, {found, filterMatches});
    };
    const Callback<Fault> failed{found, [addIds](const Fault &) { addIds({}); }};

    MasterQueryDto dueQuery, inHouseQuery;
    dueQuery.sta = StaySta::RESERVED;
    dueQuery.arrEnd = DateUtils::serverTime().date().endOfDay();
    inHouseQuery.sta = StaySta::IN_HOUSE;
    inHouseQuery.arr = DateUtils::bizDate.value();
    const auto addMatchingNames = [=](const Container &list) {
        StayIds ids;
        for (const auto &row : list.results)
            if (!FrontDesk::findReservationsForWalkIn(walkIn, {QVariantMap{{"name", value(row, "username")}}})
                     .isEmpty())
                ids << value(row, "accnt").toDouble();
        addIds(ids);
    };
    for (const auto &[list, query] :
         {std::pair(StayLists::Reservations, dueQuery), {StayLists::InHouseAndDeparted, inHouseQuery}})
        FMasterFacadeService::listReserve1WithBusyCursor(query, 1, 0, StayLists::serverListNumber(list), {},
                                                         {found, addMatchingNames}, failed);
    for (const auto &text : searchTexts) {
        // A guest at the desk must not wait for a slow search.
        const auto handleOnce = callbackWithDefaultOnTimeout(4000, Callback<StayIds>(found, addIds));
        const auto addSearchResults = [handleOnce](const std::optional<SmartDto> &answer) {
            StayIds ids;
            for (const auto &row : answer ? answer->lm : QVariantList())
                ids << value(row, "masterId").toDouble();
            handleOnce(ids);
        };
        SystemFacadeService::findSearchCondition(text, {found, addSearchResults},
                                                 {found, [handleOnce](const Fault &) { handleOnce({}); }});
    }
}
