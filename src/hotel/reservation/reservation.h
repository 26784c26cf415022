#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "hotel/stay/stay_period.h"

// A block of a reservation: rooms of one type, for the same days at the same rate. This program only returns some
// fields to the server as it has received them: occFlag, masterRsvSrcId, blockId, rsvOccId, masterId and isSureRate.
struct RsvSrc : OperationInfo
{
    Q_GADGET
    FIELD(QString, occFlag, "")
    FIELDS_WITH_DEFAULT(Num, 0, accnt, masterRsvSrcId) // `accnt` is the id of the reservation
    FIELD(int, listOrder)
    // In spite of its name, the room type before a free upgrade to `rmtype`: the guests only pay for this one.
    FIELD(QString, upRmtype, "")
    FIELDS_WITH_DEFAULT(QString, "", rmtype, rmno)
    FIELD(Num, blockId)
    FIELDS(QDateTime, arrDate, depDate) // copies of the days in rsvArrDate and rsvDepDate, only for the server
    FIELD(int, rmnum)                   // number of rooms that have neither a guest nor a number yet
    FIELDS(QDateTime, rsvArrDate, rsvDepDate)
    FIELD(int, adult, 1)
    FIELD(int, children)
    FIELDS_WITH_DEFAULT(Money, 0, rackRate, negoRate, realRate) // list price, agreed price, and price to pay
    FIELD(QString, dscReason)                                   // reason for a rate that was changed by hand
    FIELD(QString, remark)
    FIELD(Num, rsvOccId)
    FIELD(Num, masterId, 0)
    FIELDS(QString, ratecode, ratecodeCategory, src, market)
    FIELD(QString, packages, "")         // codes of packages, separated by commas
    FIELDS(QString, specials, amenities) // codes of the guests' special requests, and of what is put into the rooms
    FIELD(QString, isSureRate, "F")
    FIELD(bool, rateChanged)
    FIELD(Num, oldRate) // rate before it was changed by hand
    FIELD(QString, sta, "R")

    SelectedStayLength length; // only used by forms, not sent to the server
};

// The rate of one night. The server sends all numbers as texts.
struct RsvRate : OperationInfo
{
    Q_GADGET
    FIELDS(QString, rsvSrcId, rmtype)
    FIELD(QDateTime, rsvDate)
    FIELDS(QString, rmnum, adult)
    // The agreed price and the price to pay, each for the whole room and for a guest who shares it.
    FIELDS(QString, negoRate, negoShareRate, realRate, realShareRate)
    FIELDS(QString, dscReason, rmno)
    // Parts of the price: total, net, service charge, tax, packages, breakfast, others.
    FIELDS(QString, rmFeeTtl, rmFeeNet, rmFeeSrv, rmFeeTax, rmFeePack, rmFeeBf, rmFeeOther)
    FIELDS(QString, remark, masterId, occId, ratecode, market, src, rsvType, channel, packages)
    FIELD(QString, type)      // kind of the discount: one of the constants MarketActivityConstant::DIS_RMFEE...
    FIELD(QString, value)     // amount, factor or fixed rate of the discount, depending on `type`
    FIELD(QString, execOrder) // order in which the server applies the discounts
    FIELD(QString, dscAmount, "0")
    FIELD(QString, title, "")
    FIELD(QVariantList, mktArr) // returned to the server unchanged
};

// The rate of a long stay. This program only returns the record to the server.
struct RsvRateLong : OperationInfo
{
    Q_GADGET
    FIELD(Num, masterId)
    FIELDS(QDateTime, beginDate, endDate)
    FIELDS(int, roundMode, roundType)
    FIELD(Num, rateSum)
};

// A change to another room or a better room type. This program only returns the record to the server.
struct MasterUpgrade : OperationInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate)
    FIELD(Num, masterId, 0)
    FIELDS_WITH_DEFAULT(QString, "", upType, upRmtype, upRatecode)
    FIELD(Money, upRealRate, 0)
    FIELDS_WITH_DEFAULT(QString, "", upPackages, upRmno, rmType, rmRatecode)
    FIELD(Money, rmRealRate, 0)
    FIELDS_WITH_DEFAULT(QString, "", rmPackages, rmNo, upUser, upReason, userCode)
    FIELD(QString, remark)
};

// The parameters of a change to another room or room type. `rmnoSon` is only for the server.
struct MasterUpgradeDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS_WITH_DEFAULT(QString, "", ratecode, rmtype, rmno, rmnoSon)
    FIELDS_WITH_DEFAULT(Num, 0, negoRate, realRate)
    FIELDS_WITH_DEFAULT(QString, "", dscReason, packages, market, src, amenities, cmsCode, reason, remark, userCode,
                        upRmtype, upRmno)
    PART(MasterUpgrade, masterUpgrade)
};

// A stay that was put on hold.
struct MasterHung : OperationInfo
{
    Q_GADGET
    FIELD(QString, masterType, "")
    FIELD(Num, masterId, 0)
    FIELDS_WITH_DEFAULT(QString, "", masterSta, hungSta)
    FIELDS(QString, phone, priority)
    FIELD(QString, reason, "")
    FIELD(QString, remark)
    FIELD(QDateTime, bizDate)
};

// The signature on a bill.
struct MasterBill : OperationInfo
{
    Q_GADGET
    FIELD(QString, accnt)
    FIELD(QString, billType) // "register_bill" or "account_bill"
    FIELD(QString, photoSign)
};

// A guest's share of the points that are earned with the room.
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

// The dates and contacts of a TourDto.
struct TourResrvBase : OperationInfo
{
    Q_GADGET
    FIELDS(QString, tourNo, manualNo, sta)
    FIELDS(QDateTime, arr, dep)
    FIELDS(QString, rsvMan, rsvCompany, mobile, tourProduct, market, src, channel, rsvType, payCode, remark)
    FIELD(QString, accnts) // ids of the stays that belong to the plan
};

// The planned booking of a tour group, with its blocks of rooms.
struct TourDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(TourResrvBase, tourResrvBase)
    FIELDS(QList<RsvSrc>, rsvSrcList, deleteRsvSrcList)
};
