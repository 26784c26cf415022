#include "hotel/cashier/accredit.h"

#include "base/date_utils.h"
#include "base/text/string_utils.h"
#include "hotel/staff/session.h"
#include "local/codes/transaction_codes.h"
#include "local/language_util.h"

#include "moc_accredit.cpp"

RECORDS(Accredit)

QString Accredit::description() const
{
    const auto code = LocalDBUtil::getCodeTransactionByCode(taCode);
    const auto paymentName = code ? LanguageUtil::localizedName(code->descript, code->descriptEn) : QString();
    return QStringList{uncapturedAmount().toString(), paymentName, maskCardAndIdNumbers(cardNo)}
        .join(u' ')
        .simplified(); // leaves no gap if a text is missing
}

Accredit Accredit::withCapturedAmount(Money part, const QString &reference, const QString &date,
                                      const QString &time) const
{
    const auto now = DateUtils::localTime();
    auto updatedHold = *this;
    updatedHold.hotelGroupId = UserManager::getHotelGroupId();
    updatedHold.hotelId = UserManager::getHotelId();
    updatedHold.tag = Captured; // even if only a part was captured
    updatedHold.curExchgNo = reference;
    updatedHold.amountUse += part;
    updatedHold.remark = QString(); // the server expects no remark here
    updatedHold.modifyDatetime = now;
    updatedHold.useUser = UserManager::getUserCode();
    updatedHold.useCashier = UserManager::getCashier();
    updatedHold.useBizDate = DateUtils::bizDate;
    const bool hasDate = date.size() == 8, hasTime = time.size() == 6;
    const QString dateAndTimeMask = "YYYYMMDDJJNNSS"; // "J" is the hour, "N" the minute
    if (hasDate && hasTime)
        updatedHold.useDatetime = DateUtils::stringToDate(date + time, dateAndTimeMask);
    else if (hasDate)
        updatedHold.useDatetime = DateUtils::stringToDate(date, DateUtils::YMD_NS); // at midnight
    else
        updatedHold.useDatetime = now;
    return updatedHold;
}
