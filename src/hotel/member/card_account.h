#pragma once

#include "hotel/member/member.h"

// What stands on a member's card: accounts with money or with uses that were paid for, their entries, and points.

struct CardAccountMaster : OperationInfo
{
    Q_GADGET
    FIELD(Num, cardId)
    FIELD(QString, tag) // "BASE", "MONEY", "TIMES" or "TREAT", which holds what the hotel gave back
    FIELDS(QString, , name, remark)
    FIELD(QString, sta) // "X": closed
    FIELDS(Money, , pay, charge, credit, chargeLimit, freeze)
    FIELD(QString, chargePt) // what a use costs
    FIELDS(int, 0, timesPay, timesCharge)

    bool isClosed() const { return sta == u'X'; }
    bool countsUses() const { return tag == u"TIMES"; }
    bool acceptsMoney() const { return !countsUses() && tag != u"TREAT"; }
    int remainingUses() const { return timesPay - timesCharge; }
    Money balance() const { return pay - charge; }
    Money availableAmount() const { return balance() + credit + chargeLimit - freeze; }

    // A row of the list of them.
    static CardAccountMaster of(const QVariant &row);
    // Where its limit stands: the main card has a credit, a secondary one a share of that. Some have none.
    Money CardAccountMaster::*limitField(const CardBase &card) const;
};

struct CardAccount : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , cardNo, cardId, taCode, taDescript, taDescriptEn, taRemark, taNo)
    FIELD(QDateTime, genDate)
    FIELDS(Money, , pay, charge)
};

struct CardExchange : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , cardId, memberId, itemCode, itemName, amount, point, channel, remark, disHotel, addr)
};

// What points are worked out from.
struct PointCalcDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , linkId, cardNo, accnt, subaccnt, haccnt, guestId, consumeHotel, consumeWorkstation, consumeWeek,
           src, market, channel, rsvType, rateCode, rmtype, fbtype, feeCode, payCode, amount, remark, roomno)
    FIELD(QDateTime, bizDate)
};

// What a hotel may do with a card of its group; each has its place among the flags of the card's type.
enum class CardOperation {
    EnterPoints = 7,
    TransferPoints,
    AdjustPoints,
    ExchangePoints,
    TopUp = 14,
    Charge,
    Freeze,
    Adjust,
    Transfer,
    Reverse,
    Accounts
};

namespace MemberCardRules {
// Why the hotel can't do it, as a text; nothing when it can.
QString rejectionReason(const CardType &type, CardOperation operation);
// Cards are good on their last day, by the hotel's clock.
bool isExpired(const CardBase &card, const QDateTime &now);
// Whether the holder shows first that the card is theirs: the level says so, or else the type.
bool requiresHolderVerification(const CardInfoDto &card, const QString &control, bool letsEmptyPass);
} // namespace MemberCardRules
