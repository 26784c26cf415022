#pragma once

#include "hotel/member/card_account.h"
#include "hotel/member/member_service.h"

// Requests for member cards. `card` is the id of a card, and `innerCardNo` its internal number. Amounts are sent as
// texts. Each QString or QVariant without a name is always empty.
namespace CardFacadeService {
inline constexpr Remote<std::optional<CardInfoDto>(QString cardNo)> findCardInfoDtoByCardNo{
    destination, "findCardInfoDtoByCardNo", NoBusyMask};
inline constexpr Remote<std::optional<CardLevel>(Num group, QString code)> findCardLevelByCode{destination,
                                                                                               "findCardLevelByCode"};
inline constexpr Remote<QVariantList(QString member)> listCardByMemberId{destination, "listCardByMemberId"};

// Requests for the accounts on a member card.
using OptionalCardAccount = std::optional<CardAccountMaster>;
inline constexpr Remote<OptionalCardAccount(QString card)> findCardAccountMasterBaseByCardId{
    destination, "findCardAccountMasterBaseByCardId"};
inline constexpr Remote<OptionalCardAccount(QString group, QString card, QString tag)> findCardAccountMasterByCardId{
    destination, "findCardAccountMasterByCardId"};
inline constexpr Remote<OptionalCardAccount(QString id)> findCardAccountMasterById{destination,
                                                                                   "findCardAccountMasterById"};
inline constexpr Remote<void(CardAccountMaster)> updateCardAccountMaster{destination, "updateCardAccountMaster"};
inline constexpr Remote<CardAccountMaster(QString innerCardNo, QString type, QString name, QString remark)>
    addAccountByType{destination, "addAccountByType"};
inline constexpr Remote<void(QVariant id)> closeCardAccountMaster{destination, "closeCardAccountMaster"};

// Requests for the entries of these accounts. saveAccountPay() pays money in, saveAccountChargeOwn() deducts it, and
// strikeAccount() reverses an entry. The requests with "Times" in their names are for prepaid uses. Those that return a
// number return the remaining uses. Where the server expects the time of the change, callers pass `formOpenedAt`, which
// stays the same if the user repeats the change.
inline constexpr Remote<void(QString card, QString account, QString amount, QString payCode, QString, QString, QString,
                             QString, QString remark)>
    saveAccountPay{destination, "saveAccountPay"};
inline constexpr Remote<Num(QString card, QString account, QString amount, QString payCode, QString, QString, QString,
                            QString remark)>
    saveAccountPayTimes{destination, "saveAccountPayTimes"};
inline constexpr Remote<void(QString card, QString account, QString amount, QString code, Num hotel, QString, QString,
                             QString reason)>
    adjustAccount{destination, "adjustAccount"};
inline constexpr Remote<void(QString card, QString account, QString uses, QString code, QString, QString, QString,
                             QString reason)>
    adjustAccountTimes{destination, "adjustAccountTimes"};
inline constexpr Remote<void(QString card, QString account, QString toCard, QString toAccount, QString amount, QString,
                             QString remark, QDateTime formOpenedAt)>
    transferAccount{destination, "transferAccount"};
inline constexpr Remote<CardAccount(QString innerCardNo, QString account, QString password, QString amount,
                                    QString taCode, QVariant, QString, QVariant, QVariant, QDateTime formOpenedAt,
                                    QString, QString remark)>
    saveAccountChargeOwn{destination, "saveAccountChargeOwn"};
inline constexpr Remote<Num(Num card, QString account, QString source, QString uses, QString, QString remark)>
    saveAccountChargeTimes{destination, "saveAccountChargeTimes"};
inline constexpr Remote<void(QString card, QString account, QString, QString entry, QString, QString reason)>
    strikeAccount{destination, "strikeAccount"};
inline constexpr Remote<void(QString, QString, QString cardNo, QString account, QString amount, QString billNo,
                             QDateTime until, QString remark)>
    saveAccountFreeze{destination, "saveAccountFreeze"};
inline constexpr Remote<void(QVariant freeze, QString cardNo, QVariant amount, QString alwaysZero)> saveAccountUnfreeze{
    destination, "saveAccountUnfreeze"};

// Phone payments. The result of saveScanAccountForCard() is a status, a comma and a text. In spite of its name,
// getLastScan() makes the server book the card's last payment if the guest has paid since. getRemainFee() returns the
// amount that can still be refunded for a payment.
inline constexpr Remote<QString(CardAccount, QString channel, HotelIdTexts, QString phoneCode, QString description,
                                QString, QString innerCardNo, QString amount)>
    saveScanAccountForCard{destination, "saveScanAccountForCard"};
inline constexpr Remote<void(HotelIdTexts, QString innerCardNo)> getLastScan{destination, "getLastScan", Writes};
inline constexpr Remote<Num(HotelIdTexts, QString paymentNumber)> getRemainFee{destination, "getRemainFee"};
inline constexpr Remote<void(HotelIdTexts, QString entry, QString amount)> saveReturnScanPay{destination,
                                                                                             "saveReturnScanPay"};

// Points. `kind` is "INPUT" or "ADJUST".
inline constexpr Remote<void(QString innerCardNo, QString points, QString kind, QString reason, QDateTime bizDate)>
    adjustPoint{destination, "adjustPoint"};
inline constexpr Remote<void(QString innerCardNo, QString toInnerCardNo, QString points, QString, QString remark,
                             QDateTime bizDate)>
    transferPoint{destination, "transferPoint"};
inline constexpr Remote<void(CardExchange, QString scene)> pointExchange{destination,
                                                                         "pointExchange"}; // `scene` is "front"

// The server's other methods, which this program doesn't call. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(QString)> calcPoint{destination, "calcPoint"};
inline constexpr Remote<QVariant(PointCalcDto)> calcPointDetail{destination, "calcPointDetail"};
inline constexpr Remote<QVariant(Num group, QString code)> listCardTypePointTransferByCode{
    destination, "listCardTypePointTransferByCode"};
} // namespace CardFacadeService
