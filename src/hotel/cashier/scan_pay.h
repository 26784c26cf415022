#pragma once

#include "base/entity.h"
#include "base/record.h"

// A payment by phone: the hotel scans a code from the guest's phone, or the guest scans a QR code. `scanChannel` is the
// payment service: "ALIPAY", "WEIXIN" or "UNIONPAY".
struct ScanPayLog : OperationInfo
{
    Q_GADGET
    FIELD(QString, hotelOutId) // number of the payment, also in the account line for it
    FIELD(Num, masterId)       // the account that was paid; for a guest, the id of the stay
    FIELD(Num, number)         // only used by the server, like `masterIds`, `scanType`, `bizType` and `step`
    FIELDS(QString, masterIds, descript, scanType, scanChannel)
    FIELDS(QString, qrcodeUrl, qrcodeSrcUrl) // addresses of the QR code, if the guest scans one
    // The payment service sends these amounts and the next four texts. The hotel receives `receiptFee`.
    FIELDS(Num, totalFee, couponFee, cashFee, pointAmount, discountableFee, undiscountableFee, receiptFee, invoiceFee,
           buyerPayFee)
    FIELDS(QString, tradeNo, gmtCreate, gmtPayment, buyerInfo)
    FIELD(QString, status) // "INIT", "WAIT", "USERPAYING", "SUCCESS" or "FAIL"
    FIELDS(QString, errorInfo, refundId, refundChannel)
    FIELDS(Num, refundFee, couponRefundFee)
    FIELD(QString, bizType)
    FIELD(QString, authNo) // authorisation number, if the amount was only reserved
    FIELD(QString, step)
    FIELD(QString, accountId)             // id of the account line
    FIELDS(QString, openId, buyerLogonId) // the guest's id and login name at the payment service
};

struct ScanPayParamDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, refundNum) // number of the refund
};

// A payment with an amount that was reserved by Alipay. Belongs to the server's interface, but this program doesn't
// use it.
struct AlipayAuthPayDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, hotelOutIds, errorInfo) // `hotelOutIds` are the numbers of the payments
    FIELD(bool, success)
    FIELD(Num, amountPay)
};

// The recipient's data for an invoice, which guests can store in an app on their phone.
struct WxCustomerResponse : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, errcode, errmsg, title_type, title, tax_no, addr, phone, bank_type, bank_no)
};

// A coupon from an external loyalty programme that some hotel groups use.
struct QvldCouponDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, couponId, couponCheckCode, couponName, couponType, couponTypeName, couponDiscountFee)
    // The hotel and the room type for which the coupon can be used.
    FIELDS(QString, suitHotelCode, suitHotelDescript, suitRoomType, suitRoomTypeDes)
    FIELDS(QString, validDateInfo, useTimeBegin, useTimeEnd)
};
