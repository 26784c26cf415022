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
    FIELD(Num, masterId) // id of the stay
    FIELD(Num, mainId)   // id of the guarantee, see OfflineCreditMainDto
    FIELD(bool, success)
    FIELDS(QString, errorCode, errorMsg, errorSubCode, errorSubMsg)

    QString getErrorMsg() const;
};

// Asks the marketplace to guarantee the payment.
struct OfflineCreditCreate : AbstractOfflineCredit
{
    Q_GADGET
    FIELD(Num, totalFee)
    FIELD(QDateTime, checkOut)
    FIELD(QString, hotelCode)
    FIELD(QDateTime, checkIn)
    FIELDS(QString, dailyPriceInfo, outOrderId) // `outOrderId` is the marketplace's order number
    FIELD(Num, roomQuantity)
    FIELD(QString, guests)
    FIELD(Num, tid) // the marketplace's transaction id
    FIELD(Num, guaranteeAmout)
    FIELD(QString, mainIdNumber)                 // identity number of the main guest
    FIELDS(Num, alitripDiscount, sellerDiscount) // discounts of the marketplace and of the hotel
    FIELD(QString, buyerNick)                    // the guest's name on the marketplace
    FIELD(QString, remark)
};

// Asks whether the marketplace guarantees the payment of this guest. Not used by this program, which doesn't know the
// values of `type`, `idType` and `action`.
struct OfflineCreditCheck : AbstractOfflineCredit
{
    Q_GADGET
    FIELD(Num, totalFee)
    FIELDS(QString, hotelCode, idNumber)
    FIELD(Num, type)   // kind of check
    FIELD(Num, idType) // kind of identity document
    FIELD(QString, guestName)
    FIELD(bool, matchCondition) // the guest meets the conditions
    FIELD(QString, reason)
    FIELD(Num, action) // what the hotel should do
    FIELD(QString, guests)
};

struct OfflineCreditExtend : AbstractOfflineCredit
{
    Q_GADGET
    FIELD(QDateTime, checkOut)
    FIELD(Num, tid)            // the marketplace's transaction id
    FIELD(QString, outOrderId) // the marketplace's order number
    FIELD(Num, extendFee)      // price of the additional nights
    FIELD(QString, extendDailyPriceInfo)

    // Extends the guarantee to a later departure. If the reply gets lost and the user tries again, it isn't extended
    // twice.
    static void send(const OfflineCreditExtend &request, const Callback<> &accepted, const Callback<Fault> &failed);
};

// Tells the marketplace what the guest has to pay.
struct OfflineCreditSettle : AbstractOfflineCredit
{
    Q_GADGET
    FIELD(Num, tid) // the marketplace's transaction id
    FIELDS(Num, totalRoomFee, otherFee)
    FIELDS(QString, otherFeeDetail, outId, dailyPriceInfo) // `outId` is the same as `outOrderId` above
    FIELD(QDateTime, checkOut)
    FIELD(QString, memo)
};

struct OfflineCreditCancel : AbstractOfflineCredit
{
    Q_GADGET
    FIELD(Num, tid)                    // the marketplace's transaction id
    FIELDS(QString, reasonText, outId) // `outId` is the same as `outOrderId` above

    static void send(const OfflineCreditCancel &request, const Callback<> &accepted, const Callback<Fault> &failed);
};

// The current state of a guarantee.
struct OfflineCreditMainDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, mainId)
    FIELD(QString, status)
    FIELD(Num, totalFee)
    FIELDS(QDateTime, checkIn, checkOut)
    FIELD(Num, roomQuantity)
    FIELD(QString, outOrderId) // the marketplace's order number
    FIELD(Num, tid)            // the marketplace's transaction id
    FIELDS(QString, dailyPriceInfo, guests)
    FIELD(Num, otherFee)
    FIELD(QString, otherFeeDetail)
};

struct OfflineCreditExtendDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(OfflineCreditExtend, extend)
    FIELD(QVariant, masterDto) // the stay, an FMasterDto
};

struct OfflineCreditSettleFeeDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, totalRoomFee, otherFee)
    FIELD(QVariant, otherFeeDetail)
};
