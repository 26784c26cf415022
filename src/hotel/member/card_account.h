#pragma once

#include "hotel/member/member.h"

// The contents of a member card: accounts for money or prepaid uses, their entries, and points.

// Kinds of accounts on a card.
namespace CardAccountTag {
inline constexpr QLatin1String BASE{"BASE"};   // the card's main account
inline constexpr QLatin1String MONEY{"MONEY"}; // a further account for money
inline constexpr QLatin1String TIMES{"TIMES"}; // prepaid uses
inline constexpr QLatin1String TREAT{"TREAT"}; // money that the hotel has given back
} // namespace CardAccountTag

struct CardAccountMaster : OperationInfo
{
    Q_GADGET
    FIELD(Num, cardId)
    FIELD(QString, tag) // one of CardAccountTag
    FIELDS(QString, name, remark)
    FIELD(QString, sta)                // "X" if the account is closed
    FIELDS(Money, pay, charge)         // money that was paid into the account, and taken from it
    FIELDS(Money, credit, chargeLimit) // overdraft limit; each account has only one of them: see overdraftLimitField()
    FIELD(Money, freeze)               // reserved amounts
    FIELD(QString, chargePt)           // price of one prepaid use, as a text because it is only shown
    FIELDS_WITH_DEFAULT(int, 0, timesPay, timesCharge) // numbers of uses that were bought and used

    bool isClosed() const { return sta == u'X'; }
    bool countsUses() const { return tag == CardAccountTag::TIMES; }
    bool acceptsMoney() const { return !countsUses() && tag != CardAccountTag::TREAT; }
    int remainingUses() const { return timesPay - timesCharge; }
    Money balance() const { return pay - charge; }
    Money availableAmount() const { return balance() + credit + chargeLimit - freeze; }

    static CardAccountMaster fromListRow(const QVariant &row);
    // Returns the field with the amount by which the account can be overdrawn: `credit` or `chargeLimit`. Returns null
    // if the account isn't for money. Secondary cards use the credit of the main card, up to their `chargeLimit`.
    Money CardAccountMaster::*overdraftLimitField(const CardBase &card) const;
};

// An entry in one of these accounts.
struct CardAccount : OperationInfo
{
    Q_GADGET
    FIELDS(QString, cardNo, cardId, taCode, taDescript, taDescriptEn, taRemark, taNo)
    FIELD(QDateTime, genDate)
    FIELDS(Money, pay, charge)
};

// An article that a member gets for points.
struct CardExchange : OperationInfo
{
    Q_GADGET
    FIELDS(QString, cardId, memberId, itemCode, itemName, amount, point, channel, remark, disHotel, addr)
};

// The input for a calculation of points. This program leaves that to the server. The record only exists because
// calcPointDetail() is declared like all of the server's methods.
struct PointCalcDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, linkId, cardNo, accnt, subaccnt, haccnt, guestId, consumeHotel, consumeWorkstation, consumeWeek,
           src, market, channel, rsvType, rateCode, rmtype, fbtype, feeCode, payCode, amount, remark, roomno)
    FIELD(QDateTime, bizDate)
};

// Operations with a card of the hotel's group. The value is the position of the operation's letter in
// CardType::grpCardCtl. This letter is "F" if the group doesn't allow the operation. Letters for other operations are
// in between.
enum class CardOperation {
    AddPoints = 7,
    TransferPoints,
    AdjustPoints,
    ExchangePoints,
    TopUp = 14,
    PayWithCard,
    FreezeAmount,
    AdjustBalance,
    TransferBalance,
    Reverse,
    ManageAccounts
};

namespace MemberCardRules {
// Returns an error text if the group doesn't allow the operation.
QString cardOperationError(const CardType &type, CardOperation operation);
bool isExpired(const CardBase &card, const QDateTime &now);
// Whether the holder has to enter a password or payment code. If the card's level doesn't specify this, the card's type
// decides. `readCardOption` is the hotel's option "read_card_control". `acceptsEmptyPassword`: cards without a password
// can be used without a check.
bool requiresPasswordOrPaymentCode(const CardInfoDto &card, const QString &readCardOption, bool acceptsEmptyPassword);
} // namespace MemberCardRules
