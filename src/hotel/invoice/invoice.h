#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "base/record.h"
#include "remote/fault.h"

// A request for an official invoice, which is issued through the interface of the tax office. This program doesn't set
// tenantId, taxType, trxCode and TaxDevice.
struct InvoceDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, accntType) // one of AccntType, such as "FO" for a guest's account
    FIELD(QString, closeId)   // the first one of `closeIds`, which the server also expects alone
    FIELDS(QString, tenantId, printUser, taxType, trxCode, customerName, bankInfo, addressTel, TaxDevice)
    FIELD(QVariantList, closeIds) // numbers of the invoiced settlements

    // Requests an invoice. If the reply gets lost and the user tries again, no second invoice is issued. `startedAt` is
    // the time at which the user started the entry; pass the same time if it is repeated.
    static void requestInvoice(const InvoceDto &request, const QString &account, const QDateTime &startedAt,
                               const Callback<> &issued, const Callback<Fault> &failed);
};

// An invoice that a guest has requested on the marketplace where the room was booked, and the result of issuing it.
struct TaobaoInvoice : OperationInfo
{
    Q_GADGET
    FIELD(Num, taoBaoOrderId)
    FIELDS(QString, orderId, requestID, hotelCode)
    static constexpr int OrdinaryInvoice = 1, VatInvoice = 2; // values of `invoiceType`
    FIELD(Num, invoiceType)
    FIELDS(QString, invoiceTitle, taxpayerID)
    FIELD(Num, postType)     // 0 front desk, 1 by post, 2 electronic, 3 to the room
    FIELD(Num, earlyPrepare) // not used by this program
    FIELDS(QString, regAddress, receiverName, receiverMobile, receiverAddress)
    FIELDS(Num, provider, payer) // 1 the hotel, 2 the merchant, 3 the marketplace
    FIELDS(QString, wantTime, companyTel, bankName, bankAccount, comment)
    static constexpr QLatin1String NotIssued{"0"}, Issued{"1"}; // values of `status`
    FIELD(QString, status)
    FIELD(bool, success)
    FIELDS(QString, errorCode, errorMsg, errorSubCode, errorSubMsg)
    FIELD(Num, accnt) // id of the stay
    FIELDS(QString, rsvMan, rmtype, rmno)
    FIELDS(QDateTime, arr, dep)

    QString getErrorMsg() const;
    // Issues the invoice. If the reply gets lost and the user tries again, no second one is issued.
    static void issue(const TaobaoInvoice &request, const Callback<> &issued, const Callback<Fault> &failed);
};

// The part of the hotel that an electronic invoice comes from. Not used by this program.
namespace InvoiceSource {
inline constexpr QLatin1String SOURCE_FLAG_PMS{"PMS"};
inline constexpr QLatin1String SOURCE_FLAG_POS{"POS"};
inline constexpr QLatin1String SOURCE_FLAG_AR{"AR"};
inline constexpr QLatin1String SOURCE_FLAG_3RD{"3RD"};
} // namespace InvoiceSource

// The next records belong to DaBeng, a service for electronic invoices. The server knows them, but no screen uses them.
// The different spellings of its name are the server's.
struct DaBenInvoiceQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, id)
    FIELDS(Num, hotelId, hotelGroupId)
    FIELDS(QString, accnt, settlementNo, sourceFlag, invoiceType, isEle, invoiceNo, invoiceCode, invoiceCharge, status)
    FIELDS(QDateTime, beginDate, endDate)
    FIELD(bool, count, true)
    FIELDS(QString, currentPage, pageSize, payCode)
};

struct DaBengInvoiceInfo : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, accnt)
    FIELD(QDateTime, bizDate)
    FIELDS(QString, invoiceType, isEle, sourceFlag, isEarly, company, phone, address, taxpayerId, bank, bankAccount,
           openId, invoiceNo)
    FIELD(QDateTime, invoiceDate)
    FIELDS(QString, remark, invoiceUnit)
};

struct DaBengBusinessItemDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, id, taDesc, unit, quantity, charge, chargeTax, catInv, commission, itemCode, itemDesc, itemDescEn,
           closeId, goodsTaxNo)
    FIELDS_WITH_DEFAULT(QString, "0", hasInvoiceMoney, effectHasInvoiceMoney, limitChargeMoney)
    FIELD(QString, invoiceMoney)
};

// A log entry for a settlement for which an invoice was requested.
struct DabengInvoiceSettlementLog : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, accnt)
    FIELD(QDateTime, bizDate)
    static constexpr QLatin1String STATUS_UPLOAD{"0"}, STATUS_DONE{"1"}, STATUS_DELETE{"9"}; // values of `status`
    FIELDS(QString, groupId, status, invoiceType)
    FIELD(Num, amountWithTax)
    FIELDS(QString, company, phone, address, taxpayerId, bank, bankAccount, dbUrl, expiredTime, sourceFlag,
           sourcePayCode, isEle, qrCodeUrl, qrCardCode)
    FIELD(QByteArray, qrCode)
    FIELDS(QString, isEarly, isHander, remark)
};

struct DaBenEleInvoiceResponseSubData : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, cardCode, qrCode)
    FIELD(QByteArray, qrCodeByte)
    FIELD(QString, qrCodeUrl)
};
