#include "app/open_stay.h"

#include "app/module_area.h"
#include "base/date_utils.h"
#include "hotel/constants.h"
#include "hotel/session.h"
#include "remote/remote.h"
#include "ui/the_alert.h"

namespace {

constexpr Remote<QVariant(HotelIds, Num id)> findByMasterId{"fMasterFacadeService", "findByMasterId"};

}

void openStay(Num id, OpenStay as)
{
    if (!Views::hasClient(StaticConst::CLIENT_MASTER))
        return;
    const auto show = [as](QVariant stay) {
        const bool isReservation =
            value(stay, "masterBase.rsvId").toDouble() == value(stay, "masterBase.id").toDouble();
        if (as == OpenStay::Any && isReservation) {
            Views::openClient(StaticConst::CLIENT_RESRV, stay);
            return;
        }
        setValue(stay, "liveDayNum",
                 DateUtils::dayDifference(value(stay, "masterBase.arr").toDateTime(),
                                          value(stay, "masterBase.dep").toDateTime()));
        Views::openClient(StaticConst::CLIENT_MASTER, stay);
    };
    auto *owner = UserManager::whileLoggedIn();
    findByMasterId({}, id, {owner, show},
                   {owner, [](const Fault &) { TheAlert::show(Language::text("query_error")); }});
}
