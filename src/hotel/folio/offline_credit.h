#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "base/record.h"
#include "remote/fault.h"

// For guests who pay after their departure, because the marketplace where they have booked guarantees the payment. Each
// of these records contains both a request to the marketplace and its result.
struct AbstractOfflineCredit : EntityInfo
{
    Q_GADGET
    FIELDS(Num, masterId, mainId) // `masterId` is the id of the stay
    FIELD(bool, success)
    FIELDS(QString, errorCode, errorMsg, errorSubCode, errorSubMsg)

    QString getErrorMsg() const;
};

struct OfflineCreditCreate : AbstractOfflineCredit
{
    Q_GADGET
    FIELD(Num, totalFee)
    FIELD(QDateTime, checkOut)
    FIELD(QString, hotelCode)
    FIELD(QDateTime, checkIn)
    FIELDS(QString, dailyPriceInfo, outOrderId)
    FIELD(Num, roomQuantity)
    FIELD(QString, guests)
    FIELDS(Num, tid, guaranteeAmout)
    FIELD(QString, mainIdNumber)
    FIELDS(Num, alitripDiscount, sellerDiscount)
    FIELDS(QString, buyerNick, remark)
};

struct OfflineCreditCheck : AbstractOfflineCredit
{
    Q_GADGET
    FIELD(Num, totalFee)
    FIELDS(QString, hotelCode, idNumber)
    FIELDS(Num, type, idType)
    FIELD(QString, guestName)
    FIELD(bool, matchCondition)
    FIELD(QString, reason)
    FIELD(Num, action)
    FIELD(QString, guests)
};

struct OfflineCreditExtend : AbstractOfflineCredit
{
    Q_GADGET
    FIELD(QDateTime, checkOut)
    FIELD(Num, tid)
    FIELD(QString, outOrderId)
    FIELD(Num, extendFee)
    FIELD(QString, extendDailyPriceInfo)

    // Extends the guarantee to a later departure. If the reply gets lost and the user tries again, it isn't extended
    // twice.
    static void send(const OfflineCreditExtend &request, const Callback<> &accepted, const Callback<Fault> &failed);
};

struct OfflineCreditSettle : AbstractOfflineCredit
{
    Q_GADGET
    FIELDS(Num, tid, totalRoomFee, otherFee)
    FIELDS(QString, otherFeeDetail, outId, dailyPriceInfo)
    FIELD(QDateTime, checkOut)
    FIELD(QString, memo)
};

struct OfflineCreditCancel : AbstractOfflineCredit
{
    Q_GADGET
    FIELD(Num, tid)
    FIELDS(QString, reasonText, outId)

    static void send(const OfflineCreditCancel &request, const Callback<> &accepted, const Callback<Fault> &failed);
};

struct OfflineCreditMainDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, mainId)
    FIELD(QString, status)
    FIELD(Num, totalFee)
    FIELDS(QDateTime, checkIn, checkOut)
    FIELD(Num, roomQuantity)
    FIELD(QString, outOrderId)
    FIELD(Num, tid)
    FIELDS(QString, dailyPriceInfo, guests)
    FIELD(Num, otherFee)
    FIELD(QString, otherFeeDetail)
};

struct OfflineCreditExtendDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(OfflineCreditExtend, extend)
    FIELD(QVariant, masterDto)
};

struct OfflineCreditSettleFeeDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, totalRoomFee, otherFee)
    FIELD(QVariant, otherFeeDetail)
};
