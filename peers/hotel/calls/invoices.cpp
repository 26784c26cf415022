#include "practice_hotel.h"

#include "hotel/folio/folio.h"
#include "hotel/folio/offline_credit.h"
#include "hotel/guest/face_scan.h"
#include "hotel/invoice/invoice.h"
#include "hotel/invoice/receipt.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.
//
// The server calls an invoice a receipt.

namespace {

// The accounts that share an invoice with account ?1: those of all guests in the linked rooms, and in the rooms that
// were settled together with it. All guests in a room have the same `master_id`.
const auto linkedAccountsSql = QStringLiteral("(with linked as ("
                                              "     select id from party where accnt = ?1), "
                                              " settled_together as ("
                                              "     select other.accnt from invoiceable_line own "
                                              "     join invoiceable_line other using (close_id) "
                                              "     where own.accnt = ?1 and own.close_flag = SETTLED and "
                                              "         other.close_flag = SETTLED) "
                                              " select sharer.id from master_base sharer "
                                              " join master_base stay using (master_id) "
                                              " where stay.id in linked or stay.id in settled_together)");

// Returns the amount that can be invoiced to the guest. It consists of all charges that weren't reversed. Charges that
// a company pays are excluded, because the company gets its own invoice.
double invoiceableAmount(Call &call, Ignored, Ignored, double stay)
{
    return call.database
        .queryValue("select round(total(billed), 2) from invoiceable_line "
                    "where close_flag <> CANCELLED_OUT and accnt in " +
                        linkedAccountsSql,
                    {stay})
        .toDouble();
}

// Explains how to delete the invoice that prevents the action.
QString invoiceDeletionHint(const Call &call)
{
    return call.localized("。其发票可在“其他操作”的“发票”中删除",
                          ". Its invoice can be deleted under \"Actions\", \"Invoice\"");
}

void requirePositiveAmount(Call &call, Money amount, const QString &settlements)
{
    if (amount <= Money(0)) // an unset amount counts as 0
        throw CallRejected{call.localized("没有可开票的金额：", "There is nothing to invoice: ") + settlements};
}

void saveInvoiceWithLines(Call &call, const Receipt &receipt, const QVariantList &lines)
{
    const Money alreadyInvoiced =
        call.database
            .queryValue("select total(amount) from receipt where id <> ?2 and sta <> VOIDED and accnt in " +
                            linkedAccountsSql,
                        {receipt.accnt, receipt.id.orZero()})
            .toDouble();
    const Money invoiceable = invoiceableAmount(call, {}, {}, receipt.accnt.toDouble());
    // Only the invoices of folios are limited, by what their guests pay.
    const bool isLimited = receipt.accntType == AccntType::Folio && receipt.sta != Receipt::Voided;
    const bool exceedsInvoiceable = alreadyInvoiced + Money(receipt.amount.toDouble()) > invoiceable;
    if (isLimited && exceedsInvoiceable) {
        auto reason = call.localized("开票金额超过可开票金额", "More than can be invoiced");
        if (alreadyInvoiced > Money(0))
            reason += call.localized("。此前已开票：", ". Invoiced already: ") + alreadyInvoiced.toString() +
                      invoiceDeletionHint(call);
        throw CallRejected{reason};
    }
    const auto id = call.database.upsert("receipt", toMap(QVariant::fromValue(receipt)));
    call.database.run("delete from receipt_line where receipt_id = ?", {id});
    for (const auto &line : lines)
        call.database.upsert("receipt_line", {{"receiptId", id},
                                              {"receiptNo", value(line, "receiptNo")},
                                              {"amount", value(line, "amount")},
                                              {"remark", value(line, "remark")}});
}

void saveReceipt(Call &call, const Receipt &receipt, const QVariantList &lines)
{
    requirePositiveAmount(call, receipt.amount.toDouble(), receipt.closeId);
    saveInvoiceWithLines(call, receipt, lines);
}

// Returns the SQL query for the account and the amount of a settlement.
const char *settlementAmountSql(const QString &accountType)
{
    // The bill of a restaurant. If it was charged to a receivable account (TA) or a folio (TF), it is invoiced there.
    if (accountType == AccntType::Outlet)
        return "select 0 as accnt, iif(payment_code.cat_posting in ('TA', 'TF'), 0, fee) as charge "
               "from pos_menu "
               "left join code_transaction payment_code on payment_code.code = pay_code "
               "where menu_no = ?";
    // An entry of a receivable account. Its charge is the sum of two fields.
    if (accountType == AccntType::Receivable)
        return "select accnt, coalesce(charge, 0) + coalesce(charge0, 0) as charge from ar_account where id = ?";
    // The settled lines of a folio. If several rooms were settled together, the invoice belongs to the first one.
    return "select min(stay.master_id) as accnt, round(total(line.billed), 2) as charge "
           "from invoiceable_line line "
           "join master_base stay on stay.id = line.accnt "
           "where line.close_id = ? and line.close_flag = SETTLED";
}

// Issues an invoice through the tax office's interface. If it covers several settlements, all of them get the same
// invoice number. A settlement with a negative amount, such as a refund, reduces the total.
void issueInvoice(Call &call, Ignored, Ignored, const InvoceDto &request)
{
    Money sum = 0;
    QList<Receipt> receipts;
    for (const auto &settlement : request.closeIds) {
        const bool isAlreadyInvoiced =
            call.database.queryBool("select 1 from receipt where close_id = ? and accnt_type = ? and sta <> VOIDED",
                                    {settlement, request.accntType});
        if (isAlreadyInvoiced) {
            const auto hint = request.accntType == AccntType::Folio ? invoiceDeletionHint(call) : QString();
            throw CallRejected{call.localized("该结账单已开票：", "This settlement is invoiced already: ") +
                               settlement.toString() + hint};
        }
        const auto billed = call.database.queryRow(settlementAmountSql(request.accntType), {settlement});
        Receipt receipt;
        receipt.accntType = request.accntType;
        receipt.accnt = value(billed, "accnt").toString();
        receipt.sta = Receipt::IssuedAtCheckOut;
        receipt.companyName = request.customerName;
        receipt.closeId = settlement.toString();
        receipt.amount = receipt.orgAmount = value(billed, "charge").toString();
        const Money amountWithoutSign = std::abs(receipt.amount.toDouble()); // only 0 is rejected, not a refund
        requirePositiveAmount(call, amountWithoutSign, receipt.closeId);
        sum += receipt.amount.toDouble();
        receipts.append(receipt);
    }
    requirePositiveAmount(call, sum, request.closeId);
    ReceiptDto line;
    line.receiptNo = "E" + QDate::currentDate().toString("yyMMdd") + receipts.first().closeId.rightJustified(4, '0');
    for (const auto &part : receipts) {
        line.amount = part.amount;
        saveInvoiceWithLines(call, part, {QVariant::fromValue(line)});
        if (request.accntType == AccntType::Receivable)
            call.database.run("update ar_account set invoice_code = ?, invoice_amt = ? where id = ?",
                              {line.receiptNo, line.amount, part.closeId});
    }
}

// The invoices that guests have requested on the marketplace where they booked.
QList<TaobaoInvoice> listInvoiceRequests(Call &call, const TaobaoInvoice &searchCriteria)
{
    return call.database.find<TaobaoInvoice>(":status = '' or status = :status order by id",
                                             {searchCriteria.status.isNull() ? "" : searchCriteria.status});
}

TaobaoInvoice issueRequestedInvoice(Call &call, TaobaoInvoice request)
{
    const bool needsTaxpayerId = request.invoiceType == Num(TaobaoInvoice::VatInvoice);
    request.success = !needsTaxpayerId || !request.taxpayerID.isEmpty();
    if (!request.success) {
        request.errorSubMsg = QString(); // `errorMsg` says everything
        request.errorMsg = call.localized("专用发票缺少纳税人识别号", "A VAT invoice needs the taxpayer's number");
        return request;
    }
    call.database.run("update taobao_invoice set status = ? where id = ?",
                      {TaobaoInvoice::Issued, request.id.toDouble()});
    request.status = TaobaoInvoice::Issued;
    return request;
}

// Lists the guests of a marketplace whose faces were scanned at check-in. `muiltSta` contains the requested states with
// a comma before each, such as ",0,2". If it is empty, returns all scans.
QList<TaobaoFacescan> listFaceScans(Call &call, const TaobaoFacescan &searchCriteria)
{
    return call.database.find<TaobaoFacescan>(":states = '' or instr(:states || ',', ',' || status || ',') order by id",
                                              {searchCriteria.muiltSta});
}

void updateFaceScan(Call &call, const TaobaoFacescan &scan)
{
    call.database.run("update taobao_facescan set status = ?, accnt = ? where id = ?",
                      {scan.status, scan.accnt, scan.id.toDouble()});
}

// Extends the marketplace's guarantee that a stay will be paid. The practice hotel always confirms the extension.
OfflineCreditExtend extendMarketplaceGuarantee(Call &call, OfflineCreditExtend request)
{
    requireMarketplaceGuarantee(call, request.masterId.toDouble());
    request.success = true;
    call.database.save(request);
    return request;
}

OfflineCreditCancel cancelMarketplaceGuarantee(Call &call, OfflineCreditCancel request)
{
    requireMarketplaceGuarantee(call, request.masterId.toDouble());
    // The view `guarantee` only contains stays whose `web_class` is that of a marketplace.
    call.database.run("update master_sub set web_class = '' where id = ?", {request.masterId.toDouble()});
    request.success = true;
    return request;
}

} // namespace

void requireMarketplaceGuarantee(Call &call, double stay)
{
    if (!call.database.queryBool("select 1 from guarantee where master_id = ?", {stay}))
        throw CallRejected{call.localized("该订单没有信用担保", "No marketplace answers for this stay")};
}

CallHandlers invoiceCallHandlers()
{
    return {
        {"fMasterFacadeService.findInvoiceSumCharge", invoiceableAmount},
        {"fAccountSubFacade.saveReceipt", saveReceipt},
        {"fAccountSubFacade.updateReceipt", saveReceipt},
        {"fAccountSubFacade.deleteReceiptById",
         [](Call &call, const QString &receipt) {
             call.database.run("delete from receipt_line where receipt_id = ?", {receipt});
             call.database.run("delete from receipt where id = ?", {receipt});
         }},
        {"accountSubFacade.saveInvoceInterface", issueInvoice},
        {"offlineCreditFacadeService.findMain", returnRow("select * from guarantee where master_id = ?3")},
        {"offlineCreditFacadeService.extend", extendMarketplaceGuarantee},
        {"offlineCreditFacadeService.cancel", cancelMarketplaceGuarantee},
        {"taobaoInvoiceFacade.list", listInvoiceRequests},
        {"taobaoInvoiceFacade.invoice", issueRequestedInvoice},
        {"taobaoFacescanFacade.list", listFaceScans},
        {"taobaoFacescanFacade.update", updateFaceScan},
        {"taobaoFacescanFacade.updateScanResultToMaster",
         [](Call &call, TaobaoFacescan scan) {
             constexpr auto identityCard = "01";
             call.database.run("update master_guest set id_no = ?, id_code = ? where id = ?",
                               {scan.certificateNum, identityCard, scan.accnt});
             scan.status = FaceScanStatus::HAS_STAY;
             updateFaceScan(call, scan);
         }},
    };
}
