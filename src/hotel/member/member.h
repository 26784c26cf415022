#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "base/record.h"
#include "local/codes/code_tables.h"
#include "remote/fault.h"

// Members, their cards, and the benefits of card levels.

// Search criteria for members.
struct MemberQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, cardNo, idNo)
};

struct MemberBase : OperationInfo
{
    Q_GADGET
    // `name2` is in Latin letters, and `idCode` is the type of document.
    FIELDS(QString, name, name2, idCode, idNo, sex, nation)
};

struct MemberLinkBase : OperationInfo
{
    Q_GADGET
    FIELDS(QString, mobile, email)
};

struct MemberLinkAddr : OperationInfo
{
    Q_GADGET
    FIELD(QString, street)
};

struct MemberInfoDto : BaseDto
{
    Q_GADGET
    FIELD(MemberBase, memberBase)
    FIELD(MemberLinkBase, memberLinkBase)
    FIELD(QList<MemberLinkAddr>, memberLinkAddrs)
};

struct CardBase : OperationInfo
{
    Q_GADGET
    FIELD(QString, cardNo)
    FIELD(QString, innerCardNo) // internal number: other records refer to the card by it
    FIELDS(QString, cardName, sta, salesman)
    FIELD(QString, ratecode) // set if this card has a rate code of its own, regardless of its level
    FIELD(QString, crc)      // checksum that is stored on the card
    FIELD(QString, cardLevel)
    FIELD(QString, password)
    FIELD(QString, cardMaster) // id of the main card, if this is a secondary one
    FIELD(QDateTime, dateEnd)
    // Totals of all accounts on the card: money paid into them and taken from them, overdraft limit, reserved amounts.
    FIELDS(Money, pay, charge, credit, freeze)
    FIELDS(Money, pointPay, pointCharge) // points that were earned and spent; they have two decimals, like amounts

    Money balance() const { return pay - charge; }
    Money availableAmount() const { return balance() + credit - freeze; }
    Money points() const { return pointPay - pointCharge; }
};

struct CardType : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn)
    FIELD(QString, passwordValidate) // "T" if the holder has to enter the password
    FIELD(QString, isGroupCard)      // "T" if the group decides which operations the hotel may do
    FIELD(QString, grpCardCtl)       // "T" or "F" for each CardOperation, by position
};

// A benefit of a card level, such as a rate code. `isOnlySelf` limits it to the holder of the card.
struct CardLevelExtra : OperationInfo
{
    Q_GADGET
    FIELDS(QString, extraItem, extraItemValue, isOnlySelf)
};

struct CardInfoDto : BaseDto
{
    Q_GADGET
    FIELD(CardBase, cardBase)
    FIELD(CardType, cardType)
    FIELD(CardLevel, cardLevel)
    FIELD(QList<CardLevelExtra>, listCardLevelExtra)

    // Returns all values of a benefit such as "RateCode", separated by ",".
    QString getExtraMutilValue(const QString &item) const;
    bool hasNumberTypeAndLevel() const
    {
        return !cardBase.cardNo.isEmpty() && !cardType.code.isEmpty() && !cardLevel.code.isEmpty();
    }
};

struct MemberWithCardDto : BaseDto
{
    Q_GADGET
    FIELD(MemberInfoDto, memberInfoDto)
    FIELD(CardInfoDto, cardInfoDto)
};

// Benefits of a member card for a stay. A guest who isn't the card's holder may get fewer of them.
struct CardBenefits
{
    QStringList ratecodes; // price lists that the guest can use
    QTime checkOutTime, reservationHeldUntil;
    QStringList packages;           // codes of packages, extras such as breakfast, that the hotel has
    bool determinesRatecode = true; // false if the stay keeps its rate code, or if `ratecodes` couldn't be fetched
    // The card has a rate code of its own (CardBase::ratecode), and `ratecodes` only contains this one. Not set by
    // fetch(), which only returns the benefits of the card's level.
    bool hasOwnRatecode = false;

    // `isSelf` is true if the guest is the card's holder. Fetches each benefit with a query of its own. If some of them
    // fail, `failed` is called once, and then `done` with the remaining benefits. Existing stays only get the rate
    // codes and the time of departure.
    static void fetch(Num innerCardNo, bool isSelf, bool isNewStay, const Callback<CardBenefits> &done,
                      const Callback<Fault> &failed = {});
};

namespace MivoUtil {
// Returns an error text if a card from the member search can't be used now; empty otherwise.
QString memberCardUseError(const QVariant &card, const QDateTime &now);
} // namespace MivoUtil
