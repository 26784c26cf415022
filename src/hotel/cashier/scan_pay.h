#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A payment by a code on the guest's phone, as its channel ("ALIPAY", "WEIXIN", "UNIONPAY") carried it out.
struct ScanPayLog : OperationInfo
{
    Q_GADGET
    FIELD(QString, hotelOutId) // the hotel's own number of it, by which its line in the folio is found
    FIELDS(Num, , masterId, number)
    FIELDS(QString, , masterIds, descript, scanType, scanChannel, qrcodeUrl, qrcodeSrcUrl)
    FIELDS(Num, , totalFee, couponFee, cashFee, pointAmount, discountableFee, undiscountableFee, receiptFee, invoiceFee,
           buyerPayFee)
    FIELDS(QString, , tradeNo, gmtCreate, gmtPayment, buyerInfo)
    FIELD(QString, status) // "INIT", "WAIT", "USERPAYING", "SUCCESS" or "FAIL"
    FIELDS(QString, , errorInfo, refundId, refundChannel)
    FIELDS(Num, , refundFee, couponRefundFee)
    FIELDS(QString, , bizType, authNo, step, accountId, openId, buyerLogonId)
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
    FIELDS(QString, , hotelOutIds, errorInfo)
    FIELD(bool, success)
    FIELD(Num, amountPay)
};

// Whom an invoice is for, as the guest's phone says.
struct WxCustomerResponse : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , errcode, errmsg, title_type, title, tax_no, addr, phone, bank_type, bank_no)
};

// A coupon of the member system that some hotel groups have.
struct QvldCouponDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , couponId, couponCheckCode, couponName, couponType, couponTypeName, couponDiscountFee,
           suitHotelCode, suitHotelDescript, suitRoomType, suitRoomTypeDes, validDateInfo, useTimeBegin, useTimeEnd)
};
