#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "remote/remote.h"

// A pre-authorisation, or "hold": an amount that is reserved on the guest's card. When the guest pays the bill, it is
// either captured (charged to the card) or released.
struct Accredit : OperationInfo
{
    Q_GADGET
    FIELD(Num, accnt) // the account for which the amount is reserved; for a guest, the id of the stay
    static constexpr QLatin1String StayAccount{"F"}, ReceivableAccount{"A"}; // values of `accntType`
    FIELD(QString, accntType, "")
    FIELD(int, number)         // only used by the server
    FIELD(QString, taCode, "") // payment code
    FIELD(QString, cardNo, "")
    FIELD(QDateTime, expiryDate)   // of the card
    FIELD(QString, curExchgNo, "") // the terminal's reference number, or the voucher number that the user has entered
    FIELD(QString, authNo, "")     // the bank's authorisation number
    FIELD(Money, amount, 0)
    FIELD(Money, amountForeign, 0) // only used by the server
    FIELD(Money, amountUse, 0)     // the part of the amount that was captured
    static constexpr QLatin1String Reserved{"R"}, Captured{"O"}, Released{"X"}; // values of `tag`
    FIELD(QString, tag, Reserved)
    FIELD(QDateTime, createBizDate) // business date: the hotel's current day, which ends with the night audit
    FIELD(int, createCashier)       // not a person: the number of the shift, like `useCashier`
    FIELD(QString, useUser)         // who has captured the amount, and when
    FIELD(QDateTime, useBizDate)
    FIELD(int, useCashier)
    FIELD(QDateTime, useDatetime)
    FIELD(int, partoutFlag)       // only used by the server
    FIELD(Num, closeId)           // the settlement for which the amount was captured
    FIELD(QString, isOnline, "F") // only used by the server
    FIELD(QString, remark)

    // Where the amount is reserved; sent with AccreditFacadeService::saveAccredit.
    enum Place { BankCard = 0, MemberCard = 1, OtherVendorMemberCard = 4, Alipay = 5 };
    Money uncapturedAmount() const { return amount - amountUse; }
    QString description() const; // "300.00 Credit card ****2222"
    // Returns the record as it is after a card terminal has captured `part` of the amount. `reference` is the
    // terminal's number of this transaction. `date` and `time` have the formats of the terminals, such as "20240115"
    // and "181530".
    Accredit withCapturedAmount(Money part, const QString &reference, const QString &date, const QString &time) const;
};

namespace AccreditFacadeService {
inline constexpr auto destination = "accreditFacadeService";
// Creates a pre-authorisation. `place` is one of Accredit::Place, and `accnt` the same account as in the record.
inline constexpr Remote<void(int place, Accredit, QString user, int accnt)> saveAccredit{destination, "saveAccredit"};
// Stores that the amount was captured or released.
inline constexpr Remote<void(QString alwaysEmpty, Accredit, QString user, int accnt)> updateAccredit{destination,
                                                                                                     "updateAccredit"};
// Lists amounts that were reserved by phone, but not posted. `status` is "FREEZE_NOT_IN_PMS", or
// "UNFREEZE_NOT_IN_PMS" for released amounts. If `accnt` is null, all accounts are searched.
inline constexpr Remote<QVariantList(HotelIds, QDateTime from, QDateTime to, QString status, TextOrNull accnt)>
    findAlipayAuthLog{destination, "findAlipayAuthLog"};
// Makes the server post an amount that was reserved by phone, or its release. `hotelOutId` is the number of the phone
// payment, and `logType` its kind in the log, such as "FREEZE". Returns "SUCCESS" or an error text.
inline constexpr Remote<QString(HotelIds, QString stay, QString hotelOutId, QString logType)> checkAlipayAccredit{
    destination, "checkAlipayAccredit"};

// The server also offers the following methods. This program doesn't call them.
inline constexpr Remote<QVariantList(int, QString)> listAccredit{destination, "listAccredit"};
inline constexpr Remote<QVariantList(QString, QString)> listAccreditTagR{destination, "listAccreditTagR"};
inline constexpr Remote<QVariant(QString, QString)> tansferAccreditToMasterBase{destination,
                                                                                "tansferAccreditToMasterBase"};
inline constexpr Remote<QVariant(Num, Num, QString, QString)> findScanPayAuthAccredit{"accreditPmsFacade",
                                                                                      "findScanPayAuthAccredit"};
inline constexpr Remote<QVariant(Num, Num, Num)> checkAlipayAccreditByAccnt{destination, "checkAlipayAccreditByAccnt"};
} // namespace AccreditFacadeService
