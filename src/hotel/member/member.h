#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "local/codes/code_tables.h"
#include "local/codes/fields.h"
#include "remote/fault.h"

// Members, their cards, and what the level of a card grants.

struct MemberQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , cardNo, idNo)
};

struct MemberBase : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , name, name2, idCode, idNo, sex, nation)
};

struct MemberLinkBase : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , mobile, email)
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
    FIELDS(QString, , cardNo, innerCardNo, cardName, sta, salesman, ratecode, crc, cardLevel)
    FIELD(QString, password)
    FIELD(QString, cardMaster) // the main card of a secondary one
    FIELD(QDateTime, dateEnd)
    FIELDS(Money, , pay, charge, credit, freeze) // of all its accounts
    FIELDS(Money, , pointPay, pointCharge)

    Money balance() const { return pay - charge; }
    Money availableAmount() const { return balance() + credit - freeze; }
    Money points() const { return pointPay - pointCharge; }
};

struct CardType : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn)
    FIELD(QString, passwordValidate) // "T": the holder is asked for it
    FIELD(QString, isGroupCard)      // "T": the hotel may do what the group allows,
    FIELD(QString, grpCardCtl)       // a "T" or "F" for each operation
};

struct CardLevelExtra : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , extraItem, extraItemValue, isOnlySelf)
};

struct CardInfoDto : BaseDto
{
    Q_GADGET
    FIELD(CardBase, cardBase)
    FIELD(CardType, cardType)
    FIELD(CardLevel, cardLevel)
    FIELD(QList<CardLevelExtra>, listCardLevelExtra)

    // All values of an item such as "RateCode", separated by ",".
    QString getExtraMutilValue(const QString &item) const;
    // The hotel knows the card, its type and its level.
    bool isComplete() const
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

// What a card brings to a stay. Others than its holder may get less.
struct CardBenefits
{
    QStringList ratecodes;
    QTime checkOutTime, keepReserveTime;
    QStringList packages;          // known to the hotel
    bool areRatecodesKnown = true; // false while the hotel couldn't be asked for them
    bool isRatecodeFixed = false;  // the card has a rate code of its own

    // Only a new stay takes more than the rate codes and the hour of departure. What can't be had leaves the rest as it
    // is; `failed` hears of the first failure before the answer comes.
    static void fetch(Num innerCardNo, bool isSelf, bool isNewStay, const Callback<CardBenefits> &answer,
                      const Callback<Fault> &failed = {});
};

namespace MivoUtil {
// Why a card of the member search can't be used at this moment; empty when it can.
QString cardError(const QVariant &card, const QDateTime &now);
} // namespace MivoUtil
