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
    const auto way = code ? LanguageUtil::localizedName(code->descript, code->descriptEn) : QString();
    return QStringList{remaining().toString(), way, maskNumbers(cardNo)}.join(u' ').simplified();
}

Accredit Accredit::afterCapture(Money part, const QString &reference, const QString &date, const QString &time) const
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
