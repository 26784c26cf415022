/*
 * Builds the number that follows a sequence's last one, without changing the sequence itself.
 */
#include "hotel/system/system_service.h"

#include "base/date_utils.h"

QString SystemFacadeService::formatNextNumber(const SysExtraId &sequence)
{
    const auto lastNumber = sequence.posCur.toLongLong(), increment = sequence.posInterval.toLongLong();
    const auto nextNumber = lastNumber + increment;
    // A last number of 41 with an interval of 1 gives the ending "0042"; 12345 would keep its five
    // digits.
    return DateUtils::serverDateStr("YYMMDD") + QStringLiteral("%1").arg(nextNumber, 4, 10, QChar(u'0'));
}
