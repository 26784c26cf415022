#pragma once

#include "base/entity.h"
#include "base/reply.h"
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
    FIELDS(QString, , cardNo, innerCardNo, sta, salesman, ratecode, crc)
    FIELD(QString, password)
};

struct CardType : OperationInfo
{
    Q_GADGET
    FIELD(QString, passwordValidate) // "T": the holder is asked for it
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
    FIELD(QList<CardLevelExtra>, listCardLevelExtra)

    // All values of an item such as "RateCode", separated by ",".
    QString getExtraMutilValue(const QString &item) const;
};

struct MemberWithCardDto : BaseDto
{
    Q_GADGET
    FIELD(MemberInfoDto, memberInfoDto)
    FIELD(CardInfoDto, cardInfoDto)
};

// What a card brings to a stay. Others than its holder may get less.
struct CardGrants
{
    QStringList ratecodes;
    QTime checkOutTime, keepReserveTime;
    QStringList packages;     // known to the hotel
    bool hasRatecodes = true; // false while the hotel couldn't be asked for them
    bool isFixed = false;     // the card has a rate code of its own

    // Only a new stay takes more than the rate codes and the hour of departure. What can't be had leaves the rest as it
    // is; `failed` hears of the first failure before the answer comes.
    static void ask(Num innerCardNo, bool isSelf, bool isNewStay, const Reply<CardGrants> &answer,
                    const Reply<Fault> &failed = {});
};

namespace MivoUtil {
// Why a card of the member search can't be used at this moment; empty when it can.
QString cardFault(const QVariant &card, const QDateTime &now);
} // namespace MivoUtil
