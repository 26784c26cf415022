#include "screens/stay/saving/expected_stays.h"

#include "base/date_utils.h"
#include "hotel/guest/guest_matching.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_service.h"
#include "hotel/system/system_service.h"
#include "remote/with_timeout.h"

namespace {

using StayIds = QList<double>;

bool isExpected(const MasterBase &base)
{
    const auto days = FrontDesk::Days::now();
    return base.sta == StaySta::RESERVED
               ? base.arr.date() <= days.today
               : base.sta == StaySta::IN_HOUSE && base.rsvId.orZero() > 0 && base.arr.date() >= days.businessDate;
}

// One after the other
void fetchExpectedDetails(StayIds stays, const QVariantList &known, const Callback<QVariantList> &found)
{
    if (stays.isEmpty())
        return found(known);
    const auto id = stays.takeFirst();
    const auto next = [=](const std::optional<FMasterDto> &stay) {
        auto rows = known;
        if (stay && isExpected(stay->masterBase)) {
            auto row = toMap(QVariant::fromValue(stay->masterGuest));
            row.insert(toMap(QVariant::fromValue(stay->masterBase)));
            rows << row;
        }
        fetchExpectedDetails(stays, rows, found);
    };
    FMasterFacadeService::findByMasterId({}, id, {found, next}, {found, [next](const Fault &) { next({}); }});
}

} // namespace

// The lists have names, the hotel's search finds numbers and how Chinese names are spelled, and only the stay itself
// tells all of them.
void fetchExpectedStays(const FMasterDto &walkIn, const Callback<QVariantList> &found)
{
    QStringList searched;
    for (const auto &guest : QList<FMasterDto>{walkIn} + walkIn.masterLiveList) {
        const auto &person = guest.masterGuest;
        if (!person.idNo.isEmpty())
            searched << person.idNo;
        if (MasterUtil::isLatin(person.name) && person.name.contains(u' '))
            searched << MasterUtil::normalizedSpellings(person.name);
    }
    searched.removeDuplicates();
    struct Answers
    {
        qsizetype open;
        StayIds stays{};
    };
    const auto take = [=, answers = std::make_shared<Answers>(Answers{2 + searched.size()})](const StayIds &meant) {
        for (const auto id : meant)
            if (!answers->stays.contains(id))
                answers->stays << id;
        const auto choose = [=](const QVariantList &stays) { found(FrontDesk::matchingReservations(walkIn, stays)); };
        if (--answers->open == 0)
            fetchExpectedDetails(answers->stays, {}, {found, choose});
    };
    const Callback<Fault> failed{found, [take](const Fault &) { take({}); }};

    MasterQueryDto due, here;
    due.sta = StaySta::RESERVED;
    due.arrEnd = DateUtils::serverTime().date().endOfDay();
    here.sta = StaySta::IN_HOUSE;
    here.arr = DateUtils::bizDate.value();
    const auto byName = [=](const Container &list) {
        StayIds meant;
        for (const auto &row : list.results)
            if (!FrontDesk::matchingReservations(walkIn, {QVariantMap{{"name", value(row, "username")}}}).isEmpty())
                meant << value(row, "accnt").toDouble();
        take(meant);
    };
    for (const auto &[list, query] : {std::pair(StayLists::Reservations, due), {StayLists::Registered, here}})
        FMasterFacadeService::listReserve1WithCursor({}, query, 1, 0, StayLists::serverListNumber(list), {},
                                                     {found, byName}, failed);
    for (const auto &each : searched) {
        // Nobody waits long at the desk for a search.
        const auto once = withTimeout(4000, Callback<StayIds>(found, take));
        const auto bySearch = [once](const std::optional<SmartDto> &answer) {
            StayIds meant;
            for (const auto &row : answer ? answer->lm : QVariantList())
                meant << value(row, "masterId").toDouble();
            once(meant);
        };
        SystemFacadeService::findSearchCondition(each, {found, bySearch}, {found, [once](const Fault &) { once({}); }});
    }
}
