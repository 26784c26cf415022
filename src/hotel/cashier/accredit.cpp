#include "hotel/cashier/accredit.h"

#include "base/date_utils.h"
#include "hotel/staff/session.h"

#include "moc_accredit.cpp"

RECORDS(Accredit)

Accredit Accredit::taken(Money part, const QString &reference, const QString &date, const QString &time) const
{
    const auto now = DateUtils::localTime();
    auto taken = *this;
    taken.hotelGroupId = UserManager::getHotelGroupId();
    taken.hotelId = UserManager::getHotelId();
    taken.tag = "O";
    taken.curExchgNo = reference;
    taken.amountUse += part;
    taken.remark = QString();
    taken.modifyDatetime = now;
    taken.useUser = UserManager::getUserCode();
    taken.useCashier = UserManager::getCashier();
    taken.useBizDate = DateUtils::bizDate;
    taken.useDatetime = date.size() != 8   ? now
                        : time.size() != 6 ? DateUtils::stringToDate(date, DateUtils::YMD_NS)
                                           : DateUtils::stringToDate(date + time, "YYYYMMDDJJNNSS");
    return taken;
}
