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

void InvoceDto::requestInvoice(const InvoceDto &request, const QString &account, const QDateTime &startedAt,
                               const Callback<> &issued, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    PendingRequest pending;
    pending.subject = "tax invoice " + request.accntType + ' ' + account;
    pending.key = toJson(request);
    pending.begun = startedAt;
    pending.text = Language::text("invoice_of", request.customerName);
    pending.what = QVariant::fromValue(request);
    const auto sendRequest = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        AccountSubFacadeService::saveInvoceInterface(UserManager::getHotelGroupId(), UserManager::getHotelId(), request,
                                                     {login, [requestDone](const QVariant &) { requestDone(); }},
                                                     requestFailed);
    };
    const auto fetchInvoices = [=](const PendingRequest &sent, const Callback<QVariantList> &invoices,
                                   const Callback<Fault> &searchFailed) {
        const auto wanted = toRecord<InvoceDto>(sent.what);
        FCommonFacadeService::listBySyslistMeta(
            "invoice_list_f",
            bindSqlValues(u"t1.accnt_type = ? AND t1.close_id IN (?)", {wanted.accntType, QVariant(wanted.closeIds)}),
            {login, [invoices](const QVariantList &rows) { invoices(copyFieldToIdOfRows(rows, "recepitId")); }},
            searchFailed);
    };
    createRecordOnce(pending, sendRequest, fetchInvoices, issued, failed);
}
