#include "hotel/stay/stay_field_locks.h"

#include "base/date_utils.h"
#include "hotel/guest/guest_registration.h"
#include "local/options.h"

StayFieldLocks::StayFieldLocks(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const auto off = [](const char *catalog, const char *item) { return optionValue(catalog, item) == u"F"; };
    const bool open = stay.isNew() || base.sta == StaySta::RESERVED || base.sta == StaySta::IN_HOUSE;
    const bool byCentre = MasterUtil::isCrsOrder(base) && off("reserve", "crs_reserve_type_modify");
    const bool kept =
        stay.isReservation() && stay.locked == u"T"; // locked by the booking centre, until a user unlocks it
    all = kept || stay.isHistory() || !open || base.rsvClass == StayClass::HOUSE_ACCOUNT;
    shared = stay.isCoGuest();
    arrival = all || stay.isHrs8Tp() || base.sta != StaySta::RESERVED; // guests in house have arrived already
    departure = all || stay.isHrs8Tp() || MasterUtil::isTaoBaoFace(stay.masterSub);
    departureTime = departure || off("reserve", "f_allow_edit_dep_time");
    rate = all || shared || byCentre;
    channel = rate || off("reserve", "channel_modify");
    card = !stay.isNew() && byCentre && !base.memberNo.isEmpty();
}

QString cancelRefusalReason(const FMasterDto &stay)
{
    if (MasterUtil::isTaoBaoFace(stay.masterSub))
        return QStringLiteral("credit_stay_not_cancelled");
    return MasterUtil::isCrsOrder(stay.masterBase) && optionValue("reserve", "allow_cancel_delete") == u"F"
               ? QStringLiteral("central_order_not_cancelled")
               : QString();
}

QString earlyCheckInRefusalReason(const FMasterDto &stay)
{
    const bool isEarly = stay.masterBase.arr.date() > DateUtils::localTime().date();
    return stay.isTaobaoface() && isEarly ? QStringLiteral("credit_stay_not_early") : QString();
}
