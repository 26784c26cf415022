#include "hotel/invoice/invoice.h"

#include "base/rows.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/marketplace.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"
#include "hotel/folio/folio_service.h"
#include "hotel/invoice/invoice_service.h"
#include "hotel/texts/row_texts.h"

#include "moc_invoice.cpp"

RECORDS(InvoceDto, TaobaoInvoice, DaBenInvoiceQueryDto, DaBengInvoiceInfo, DaBengBusinessItemDto,
        DabengInvoiceSettlementLog, DaBenEleInvoiceResponseSubData)

QString TaobaoInvoice::getErrorMsg() const { return MivoUtil::marketplaceErrorText(errorMsg, errorSubMsg); }

void TaobaoInvoice::issue(const TaobaoInvoice &request, const Callback<> &issued, const Callback<Fault> &failed)
{
    PendingRequest pending;
    pending.subject = "marketplace invoice " + request.id.toString();
    pending.text = Language::text("invoice_of", request.invoiceTitle);
    const auto sendRequest = [request](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        sendMarketplaceRequest(TaobaoInvoiceFacade::invoice, request, requestDone, requestFailed);
    };
    const auto findIssued = [id = request.id](const PendingRequest &, const Callback<bool> &found,
                                              const Callback<Fault> &searchFailed) {
        auto searchCriteria = createRecordWithHotelIds<TaobaoInvoice>();
        searchCriteria.status = Issued;
        const auto findInvoice = [=](const QList<TaobaoInvoice> &invoices) {
            found(std::ranges::find(invoices, id, &TaobaoInvoice::id) != invoices.end());
        };
        TaobaoInvoiceFacade::list(searchCriteria, {UserManager::sessionContext(), findInvoice}, searchFailed);
    };
    sendChangeOnce(pending, sendRequest, findIssued, issued, failed);
}

// Fetches the invoices that were issued for the settlements of the request.
static void fetchInvoicesOfSettlements(const PendingRequest &sent, const Callback<QVariantList> &found,
                                       const Callback<Fault> &failed)
{
    const auto request = toRecord<InvoceDto>(sent.what);
    const auto condition =
        bindSqlValues(u"t1.accnt_type = ? AND t1.close_id IN (?)", {request.accntType, QVariant(request.closeIds)});
    // The id of the invoice is in the field "recepitId", which is misspelled on the server. PendingRequest expects it
    // in the field "id".
    const auto passWithIds = [found](const QVariantList &rows) { found(copyFieldToIdOfRows(rows, "recepitId")); };
    FCommonFacadeService::listBySyslistMeta("invoice_list_f", condition, {UserManager::sessionContext(), passWithIds},
                                            failed);
}

void InvoceDto::requestInvoice(const InvoceDto &request, const QString &account, const QDateTime &startedAt,
                               const Callback<> &issued, const Callback<Fault> &failed)
{
    PendingRequest pending;
    pending.subject = "tax invoice " + request.accntType + ' ' + account;
    pending.key = toJson(request);
    pending.begun = startedAt;
    pending.text = Language::text("invoice_of", request.customerName);
    pending.what = QVariant::fromValue(request); // for fetchInvoicesOfSettlements()
    const auto sendRequest = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        const auto ignoreReply = [requestDone](const QVariant &) { requestDone(); };
        AccountSubFacadeService::saveInvoceInterface(UserManager::getHotelGroupId(), UserManager::getHotelId(), request,
                                                     {UserManager::sessionContext(), ignoreReply}, requestFailed);
    };
    createRecordOnce(pending, sendRequest, fetchInvoicesOfSettlements, issued, failed);
}
