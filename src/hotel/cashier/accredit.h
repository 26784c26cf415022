#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"
#include "remote/remote.h"

// A pre-authorisation: an amount that is held on a card until the account is settled.
struct Accredit : OperationInfo
{
    Q_GADGET
    FIELD(Num, accnt)
    FIELD(QString, accntType, "") // "F" for a stay
    FIELD(int, number)
    FIELDS(QString, "", taCode, cardNo)
    FIELD(QDateTime, expiryDate)
    FIELDS(QString, "", curExchgNo, authNo)
    FIELDS(Money, 0, amount, amountForeign, amountUse)
    FIELD(QString, tag, "R") // "O" once it was taken as a payment, "X" when cancelled
    FIELD(QDateTime, createBizDate)
    FIELD(int, createCashier)
    FIELD(QString, useUser)
    FIELD(QDateTime, useBizDate)
    FIELD(int, useCashier)
    FIELD(QDateTime, useDatetime)
    FIELD(int, partoutFlag)
    FIELD(Num, closeId) // of the settlement that used it
    FIELD(QString, isOnline, "F")
    FIELD(QString, remark)

    Money remaining() const { return amount - amountUse; }
    QString description() const; // "300.00 Credit card ****2222"
    // As it is once a terminal took `part` of it. Date and time are "YYYYMMDD" and "JJNNSS", as terminals write them.
    Accredit afterCapture(Money part, const QString &reference, const QString &date, const QString &time) const;
};

namespace AccreditFacadeService {
inline constexpr auto destination = "accreditFacadeService";
// By card 0, from stored value 1 or 4, with Alipay 5.
inline constexpr Remote<void(int kind, Accredit, QString user, int accnt)> saveAccredit{destination, "saveAccredit"};
inline constexpr Remote<void(QString, Accredit, QString user, int accnt)> updateAccredit{destination, "updateAccredit"};
inline constexpr Remote<QVariantList(int, QString)> listAccredit{destination, "listAccredit"};
inline constexpr Remote<QVariantList(QString, QString)> listAccreditTagR{destination, "listAccreditTagR"};
inline constexpr Remote<QVariant(QString, QString)> tansferAccreditToMasterBase{destination,
                                                                                "tansferAccreditToMasterBase"};
inline constexpr Remote<QVariant(Num, Num, QString, QString)> findScanPayAuthAccredit{"accreditPmsFacade",
                                                                                      "findScanPayAuthAccredit"};
inline constexpr Remote<QVariantList(HotelIds, QDateTime from, QDateTime to, QString status, TextOrNull accnt)>
    findAlipayAuthLog{destination, "findAlipayAuthLog"};
// "SUCCESS", or why not.
inline constexpr Remote<QString(HotelIds, QString stay, QString hotelOutId, QString logType)> checkAlipayAccredit{
    destination, "checkAlipayAccredit"};
inline constexpr Remote<QVariant(Num, Num, Num)> checkAlipayAccreditByAccnt{destination, "checkAlipayAccreditByAccnt"};
} // namespace AccreditFacadeService
