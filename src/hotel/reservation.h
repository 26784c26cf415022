#pragma once

#include "base/entity.h"

// One line of a reservation: rooms of one type, for the same days at the same rate.
struct RsvSrc : OperationInfo
{
    Q_GADGET
    FIELD(QString, occFlag, QStringLiteral(""))
    FIELD(Num, accnt, 0)
    FIELD(Num, masterRsvSrcId, 0)
    FIELD(int, listOrder)
    FIELD(QString, upRmtype, QStringLiteral(""))
    FIELD(QString, rmtype, QStringLiteral(""))
    FIELD(QString, rmno, QStringLiteral(""))
    FIELD(Num, blockId)
    FIELD(QDateTime, arrDate)
    FIELD(QDateTime, depDate)
    FIELD(int, rmnum) // without the rooms that were arranged from it
    FIELD(QDateTime, rsvArrDate)
    FIELD(QDateTime, rsvDepDate)
    FIELD(int, adult, 1)
    FIELD(int, children)
    FIELD(Money, rackRate, 0)
    FIELD(Money, negoRate, 0)
    FIELD(Money, realRate, 0)
    FIELD(QString, dscReason) // asked for when the rate was changed by hand
    FIELD(QString, remark)
    FIELD(Num, rsvOccId)
    FIELD(Num, masterId, 0)
    FIELD(QString, ratecode)
    FIELD(QString, ratecodeCategory)
    FIELD(QString, src)
    FIELD(QString, market)
    FIELD(QString, packages, QStringLiteral("")) // codes, separated by commas
    FIELD(QString, specials)
    FIELD(QString, amenities)
    FIELD(QString, isSureRate, QStringLiteral("F"))
    FIELD(bool, rateChanged)
    FIELD(Num, oldRate) // before it was changed by hand
    FIELD(QString, sta, QStringLiteral("R"))
};

// The rate of one night.
struct RsvRate : OperationInfo
{
    Q_GADGET
    FIELD(QString, rsvSrcId)
    FIELD(QString, rmtype)
    FIELD(QDateTime, rsvDate)
    FIELD(QString, rmnum)
    FIELD(QString, adult)
    FIELD(QString, negoRate)
    FIELD(QString, negoShareRate)
    FIELD(QString, realRate)
    FIELD(QString, realShareRate)
    FIELD(QString, dscReason)
    FIELD(QString, rmno)
    FIELD(QString, rmFeeTtl)
    FIELD(QString, rmFeeNet)
    FIELD(QString, rmFeeSrv)
    FIELD(QString, rmFeeTax)
    FIELD(QString, rmFeePack)
    FIELD(QString, rmFeeBf)
    FIELD(QString, rmFeeOther)
    FIELD(QString, remark)
    FIELD(QString, masterId)
    FIELD(QString, occId)
    FIELD(QString, ratecode)
    FIELD(QString, market)
    FIELD(QString, src)
    FIELD(QString, rsvType)
    FIELD(QString, channel)
    FIELD(QString, packages)
    FIELD(QString, type) // MarketActivityConstant::DIS_RMFEE or one of its rules
    FIELD(QString, value)
    FIELD(QString, execOrder)
    FIELD(QString, dscAmount, QStringLiteral("0"))
    FIELD(QString, title, QStringLiteral(""))
    FIELD(QVariantList, mktArr)
};

struct RsvRateLong : OperationInfo
{
    Q_GADGET
    FIELD(Num, masterId)
    FIELD(QDateTime, beginDate)
    FIELD(QDateTime, endDate)
    FIELD(int, roundMode)
    FIELD(int, roundType)
    FIELD(Num, rateSum)
};

// A change to another room or a better room type.
struct MasterUpgrade : OperationInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate)
    FIELD(Num, masterId, 0)
    FIELD(QString, upType, QStringLiteral(""))
    FIELD(QString, upRmtype, QStringLiteral(""))
    FIELD(QString, upRatecode, QStringLiteral(""))
    FIELD(Money, upRealRate, 0)
    FIELD(QString, upPackages, QStringLiteral(""))
    FIELD(QString, upRmno, QStringLiteral(""))
    FIELD(QString, rmType, QStringLiteral(""))
    FIELD(QString, rmRatecode, QStringLiteral(""))
    FIELD(Money, rmRealRate, 0)
    FIELD(QString, rmPackages, QStringLiteral(""))
    FIELD(QString, rmNo, QStringLiteral(""))
    FIELD(QString, upUser, QStringLiteral(""))
    FIELD(QString, upReason, QStringLiteral(""))
    FIELD(QString, userCode, QStringLiteral(""))
    FIELD(QString, remark)
};

// What is asked for with such a change.
struct MasterUpgradeDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, ratecode, QStringLiteral(""))
    FIELD(QString, rmtype, QStringLiteral(""))
    FIELD(QString, rmno, QStringLiteral(""))
    FIELD(QString, rmnoSon, QStringLiteral(""))
    FIELD(Num, negoRate, 0)
    FIELD(Num, realRate, 0)
    FIELD(QString, dscReason, QStringLiteral(""))
    FIELD(QString, packages, QStringLiteral(""))
    FIELD(QString, market, QStringLiteral(""))
    FIELD(QString, src, QStringLiteral(""))
    FIELD(QString, amenities, QStringLiteral(""))
    FIELD(QString, cmsCode, QStringLiteral(""))
    FIELD(QString, reason, QStringLiteral(""))
    FIELD(QString, remark, QStringLiteral(""))
    FIELD(QString, userCode, QStringLiteral(""))
    FIELD(QString, upRmtype, QStringLiteral(""))
    FIELD(QString, upRmno, QStringLiteral(""))
    PART(MasterUpgrade, masterUpgrade)
};

struct MasterHung : OperationInfo
{
    Q_GADGET
    FIELD(QString, masterType, QStringLiteral(""))
    FIELD(Num, masterId, 0)
    FIELD(QString, masterSta, QStringLiteral(""))
    FIELD(QString, hungSta, QStringLiteral(""))
    FIELD(QString, phone)
    FIELD(QString, priority)
    FIELD(QString, reason, QStringLiteral(""))
    FIELD(QString, remark)
    FIELD(QDateTime, bizDate)
};

// The signature under a bill.
struct MasterBill : OperationInfo
{
    Q_GADGET
    FIELD(QString, accnt)
    FIELD(QString, billType) // "register_bill" or "account_bill"
    FIELD(QString, photoSign)
};

// A guest's share of the points that the room earns.
struct MasterPoint : OperationInfo
{
    Q_GADGET
    FIELD(Num, masterId)
    FIELD(Num, percent, 0)
};

struct MasterPointDto : MasterPoint
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, guestName)
};

struct TourResrvBase : OperationInfo
{
    Q_GADGET
    FIELD(QString, tourNo)
    FIELD(QString, manualNo)
    FIELD(QString, sta)
    FIELD(QDateTime, arr)
    FIELD(QDateTime, dep)
    FIELD(QString, rsvMan)
    FIELD(QString, rsvCompany)
    FIELD(QString, mobile)
    FIELD(QString, tourProduct)
    FIELD(QString, market)
    FIELD(QString, src)
    FIELD(QString, channel)
    FIELD(QString, rsvType)
    FIELD(QString, payCode)
    FIELD(QString, remark)
    FIELD(QString, accnts) // the stays of the plan
};

// A tour plan with its blocks.
struct TourDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(TourResrvBase, tourResrvBase)
    FIELD(QList<RsvSrc>, rsvSrcList)
    FIELD(QList<RsvSrc>, deleteRsvSrcList)
};
