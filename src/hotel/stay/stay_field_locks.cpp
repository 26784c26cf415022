#include "hotel/stay/stay_field_locks.h"

#include "base/date_utils.h"
#include "hotel/guest/guest_registration.h"
#include "local/options.h"

StayFieldLocks::StayFieldLocks(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const auto isOptionOff = [](const char *catalog, const char *item) { return optionValue(catalog, item) == u"F"; };
    const bool hasLeftOrIsCancelled = !stay.isNew() && base.sta != StaySta::RESERVED && base.sta != StaySta::IN_HOUSE;
    // With this option off, only the booking centre can change the rates of its orders.
    const bool isControlledByCentre = MasterUtil::isCrsOrder(base) && isOptionOff("reserve", "crs_reserve_type_modify");
    // The booking centre locks a reservation until a user unlocks it.
    const bool isReservationLockedByCentre = stay.isWholeReservation() && stay.locked == u"T";
    const bool hasOwnScreen = base.rsvClass == StayClass::HOUSE_ACCOUNT; // house accounts are edited there
    areAllFieldsLocked = isReservationLockedByCentre || stay.isHistory() || hasLeftOrIsCancelled || hasOwnScreen;
    areRoomAndPriceLocked = stay.isSharer();
    // Orders from this online marketplace are paid after the departure.
    const bool isTaobaoOrder = MasterUtil::isTaoBaoFace(stay.masterSub);
    const bool hasFixedDates = stay.isHrs8Tp(); // an order of the booking portal HRS
    const bool isArrivalExpected = base.sta == StaySta::RESERVED;
    isArrivalLocked = areAllFieldsLocked || hasFixedDates || !isArrivalExpected;
    isDepartureLocked = areAllFieldsLocked || hasFixedDates || isTaobaoOrder;
    isDepartureTimeLocked = isDepartureLocked || isOptionOff("reserve", "f_allow_edit_dep_time");
    isRateLocked = areAllFieldsLocked || areRoomAndPriceLocked || isControlledByCentre;
    isSalesChannelLocked = isRateLocked || isOptionOff("reserve", "channel_modify");
    isMemberCardLocked = !stay.isNew() && isControlledByCentre && !base.memberNo.isEmpty();
}

QString cancellationRefusalReason(const FMasterDto &stay)
{
    const bool isTaobaoOrder = MasterUtil::isTaoBaoFace(stay.masterSub);
    if (isTaobaoOrder)
        return QStringLiteral("credit_stay_not_cancelled");
    const bool canOnlyCentreCancel =
        MasterUtil::isCrsOrder(stay.masterBase) && optionValue("reserve", "allow_cancel_delete") == u"F";
    return canOnlyCentreCancel ? QStringLiteral("central_order_not_cancelled") : QString();
}

QString earlyCheckInRefusalReason(const FMasterDto &stay)
{
    // Unlike MasterUtil::isTaoBaoFace(), only accepts one of the two kinds of marketplace orders.
    const bool mustNotArriveEarly = stay.isTaobaoface();
    const bool isEarly = stay.masterBase.arr.date() > DateUtils::localTime().date();
    return mustNotArriveEarly && isEarly ? QStringLiteral("credit_stay_not_early") : QString();
}
