#pragma once

#include "base/entity.h"
#include "base/record.h"

// A payment for which a code was scanned from the guest's phone. `scanChannel` is the payment service: "ALIPAY",
// "WEIXIN" or "UNIONPAY".
struct ScanPayLog : OperationInfo
{
    Q_GADGET
    FIELD(QString, hotelOutId) // number of the payment, also in the account line for it
    FIELDS(Num, masterId, number)
    FIELDS(QString, masterIds, descript, scanType, scanChannel, qrcodeUrl, qrcodeSrcUrl)
    FIELDS(Num, totalFee, couponFee, cashFee, pointAmount, discountableFee, undiscountableFee, receiptFee, invoiceFee,
           buyerPayFee)
    FIELDS(QString, tradeNo, gmtCreate, gmtPayment, buyerInfo)
    FIELD(QString, status) // "INIT", "WAIT", "USERPAYING", "SUCCESS" or "FAIL"
    FIELDS(QString, errorInfo, refundId, refundChannel)
    FIELDS(Num, refundFee, couponRefundFee)
    FIELDS(QString, bizType, authNo, step, accountId, openId, buyerLogonId)
};

struct ScanPayParamDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, refundNum)
};

struct AlipayAuthPayDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, hotelOutIds, errorInfo)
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
    FIELDS(QString, couponId, couponCheckCode, couponName, couponType, couponTypeName, couponDiscountFee, suitHotelCode,
           suitHotelDescript, suitRoomType, suitRoomTypeDes, validDateInfo, useTimeBegin, useTimeEnd)
};
