#include "hotel/invoice/stay_invoices.h"

#include "base/rows.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"
#include "hotel/folio/folio_service.h"
#include "hotel/invoice/receipt.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"

// The rows have two ids: "recepitId" is the id of the Receipt, and "recepitDetailId" that of the ReceiptDto, which
// contains the invoice number. The server misspells both.

namespace {

Money invoiceAmount(const QVariant &row) { return value(row, "amount").toDouble(); }

Money amountUnlessVoided(const QVariant &row)
{
    const bool isVoided = value(row, "receipt_type").toString() == Receipt::Voided; // the column contains Receipt::sta
    return isVoided ? Money(0) : invoiceAmount(row);
}

Num idFromField(const QVariantMap &entry, const char *field)
{
    const Num id = entry[field].toDouble();
    return id > 0 ? id : Num(); // unset for a new invoice
}

QString invoiceFieldText(const QVariantMap &entry, const char *field)
{
    return StringUtils::nullToEmpty(entry[field].toString());
}

Receipt invoiceToReceipt(Num accnt, const QVariantMap &entry)
{
    const auto fieldText = [&](const char *field) { return invoiceFieldText(entry, field); };
    Receipt receipt;
    receipt.id = idFromField(entry, "recepitId");
    receipt.accntType = AccntType::Folio;
    receipt.accnt = accnt.toString();
    receipt.companyName = fieldText("company_name");
    receipt.sta = fieldText("receipt_type");
    receipt.flag = "1"; // the same for all invoices
    receipt.closeId = fieldText("close_id");
    receipt.amount = invoiceAmount(entry).toString();
    receipt.orgAmount = Money(entry["org_amount"].toDouble()).toString();
    receipt.pcId = fieldText("pc_id");
    receipt.remark = fieldText("remark");
    return receipt;
}

ReceiptDto invoiceToReceiptLine(const QVariantMap &entry)
{
    ReceiptDto line;
    const auto id = idFromField(entry, "recepitDetailId");
    line.id = id.hasValue() ? id.toString() : "-1";
    line.receiptNo = invoiceFieldText(entry, "receipt_no");
    line.amount = invoiceAmount(entry).toString();
    line.remark = invoiceFieldText(entry, "remark");
    return line;
}

QVariantList filterInvoicesByNumber(const StayInvoices &invoices, const QString &number)
{
    return filterRows(copyFieldToIdOfRows(invoices.invoicesOfStay(), "recepitDetailId"),
                      [&](const QVariant &row) { return value(row, "receipt_no").toString() == number; });
}

std::optional<QVariantMap> findInvoiceCreatedByRequest(const PendingRequest &sent, const StayInvoices &current)
{
    const auto newInvoices = sent.filterRowsCreatedSinceSending(filterInvoicesByNumber(current, sent.what.toString()));
    return newInvoices.isEmpty() ? std::nullopt : std::optional(newInvoices.first().toMap());
}

// Returns the entry with the ids of the existing invoice, so that saving it replaces that invoice.
QVariantMap copyInvoiceIds(const QVariantMap &existing, QVariantMap entry)
{
    for (const auto *id : {"recepitId", "recepitDetailId"})
        entry[id] = existing[id];
    return entry;
}

using SavedInvoiceCallback = Callback<QVariantMap>;

void updateInvoice(Num accnt, const QVariantMap &entry, const SavedInvoiceCallback &done, const Callback<Fault> &failed)
{
    constexpr auto alwaysEmpty = "";
    FAccountSubFacadeService::updateReceipt(invoiceToReceipt(accnt, entry), {invoiceToReceiptLine(entry)}, alwaysEmpty,
                                            {UserManager::sessionContext(), [=] { done(entry); }}, failed);
}

SendOnce<QVariantMap> makeInvoiceRequest(const FMasterDto &stay, const StayInvoices &current, const QVariantMap &entry,
                                         const QDateTime &startedAt)
{
    const auto accnt = stay.masterBase.id;
    PendingRequest request;
    const auto number = entry["receipt_no"].toString();
    request.text = Language::text("invoice_of", number);
    request.subject = "invoice " + accnt.toString() + ' ' + number;
    request.what = number; // for findInvoiceCreatedByRequest()
    request.begun = startedAt;
    const auto sendRequest = [=](const SavedInvoiceCallback &done, const Callback<Fault> &failed) {
        FAccountSubFacadeService::saveReceipt(invoiceToReceipt(accnt, entry), {invoiceToReceiptLine(entry)},
                                              {UserManager::sessionContext(), [=] { done(entry); }}, failed);
    };
    const auto findOnServer = [stay](const PendingRequest &sent, const Callback<std::optional<QVariantMap>> &found,
                                     const Callback<Fault> &failed) {
        const auto findIssued = [=](const StayInvoices &current) { found(findInvoiceCreatedByRequest(sent, current)); };
        StayInvoices::load(stay, {UserManager::sessionContext(), findIssued}, failed);
    };
    const auto replaceArrivedInvoice = [=](const QVariantMap &arrived, const SavedInvoiceCallback &done,
                                           const Callback<Fault> &failed) {
        updateInvoice(accnt, copyInvoiceIds(arrived, entry), done, failed);
    };
    // With the highest id of the existing invoices, the request can later recognize the one that it has created.
    return {.request = request.copyWithHighestRowId(filterInvoicesByNumber(current, number)),
            .send = sendRequest,
            .findResultOnServer = findOnServer,
            .updateRecordOfEarlierAttempt = replaceArrivedInvoice};
}

} // namespace

void StayInvoices::load(const FMasterDto &stay, const Callback<StayInvoices> &loaded, const Callback<Fault> &failed)
{
    QList<Num> accounts{stay.masterBase.id};
    for (const auto &linked : stay.masterLinkList)
        if (!accounts.contains(linked.masterBase.id))
            accounts.append(linked.masterBase.id);
    QVariantList ids;
    for (const auto account : accounts)
        ids.append(account.toId());
    const auto condition = bindSqlValues(u"t1.accnt_type = 'FO' AND t1.accnt IN (?)", {QVariant(ids)});
    const auto fetchInvoices = [=, accnt = stay.masterBase.id](double maxSum) {
        const auto passAll = [=](const QVariantList &rows) {
            loaded({.accnt = accnt, .invoicesOfStayAndLinked = rows, .maxSumOfInvoices = maxSum});
        };
        FCommonFacadeService::listBySyslistMeta("invoice_list_f", condition, {UserManager::sessionContext(), passAll},
                                                failed);
    };
    FMasterFacadeService::findInvoiceSumCharge(stay.masterBase.id, {UserManager::sessionContext(), fetchInvoices},
                                               failed);
}

void StayInvoices::save(const FMasterDto &stay, const QVariantMap &entry, const QDateTime &startedAt,
                        const Callback<> &saved, const Callback<Fault> &failed)
{
    const SavedInvoiceCallback written{UserManager::sessionContext(), [saved](const QVariantMap &) { saved(); }};
    // Loads the invoices again first, because a colleague may have issued another one or reversed a settlement
    // meanwhile.
    const auto saveIfWithinLimit = [=](const StayInvoices &current) {
        const bool isNew = !idFromField(entry, "recepitId").hasValue();
        const auto sendInvoiceOnce = makeInvoiceRequest(stay, current, entry, startedAt);
        const auto sent = PendingRequest::find(sendInvoiceOnce.request.subject);
        // The server may already have the invoice, although its reply got lost.
        const bool isReplyMissing = isNew && sent && !sent->isDone;
        const auto existing = isReplyMissing ? findInvoiceCreatedByRequest(*sent, current) : std::nullopt;
        // With the ids of the existing invoice, its amount isn't counted twice.
        const auto entryForLimitCheck = existing ? copyInvoiceIds(*existing, entry) : entry;
        if (!current.isTotalWithinLimit(entryForLimitCheck))
            return failed(Fault::createLocalBusinessFault(Language::text("dax_invoice_amount_notallowed")));
        if (isNew)
            sendInvoiceOnce(written, failed);
        else
            updateInvoice(stay.masterBase.id, entry, written, failed);
    };
    load(stay, {UserManager::sessionContext(), saveIfWithinLimit}, failed);
}

QVariantList StayInvoices::invoicesOfStay() const
{
    auto invoices = invoicesOfStayAndLinked;
    invoices.removeIf([this](const QVariant &row) { return value(row, "accnt").toDouble() != accnt.toDouble(); });
    return invoices;
}

Money StayInvoices::invoicedAmount(const QVariantMap &excluded) const
{
    const auto excludedId = idFromField(excluded, "recepitDetailId");
    Money sum = 0;
    for (const auto &row : invoicesOfStayAndLinked) {
        const bool isExcluded =
            excludedId.hasValue() && value(row, "recepitDetailId").toDouble() == excludedId.toDouble();
        if (!isExcluded)
            sum += amountUnlessVoided(row);
    }
    return sum;
}

Money StayInvoices::remainingAmount() const { return std::max(Money(0), maxSumOfInvoices - invoicedAmount()); }

bool StayInvoices::isTotalWithinLimit(const QVariantMap &entry) const
{
    const bool hasLimit = optionValue("account", "invoice_limit") == u"F"; // "T" allows any amount
    return !hasLimit || invoicedAmount(entry) + amountUnlessVoided(entry) <= maxSumOfInvoices;
}

QVariantList StayInvoices::invoiceTypes()
{
    auto types = Language::itemsOfListText("desc_acc_code_2271_arr"); // the translated types
    if (types.isEmpty())
        types = {QVariantMap{{"code", Receipt::IssuedAtCheckOut}, {"descript", "结账"}, {"descriptEn", "Checkout"}},
                 QVariantMap{{"code", Receipt::IssuedInAdvance}, {"descript", "预开"}, {"descriptEn", "Pre Open"}},
                 QVariantMap{{"code", Receipt::Voided}, {"descript", "作废"}, {"descriptEn", "Invalid"}}};
    return types;
}
