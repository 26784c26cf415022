/*
 * Passes extensions and cancellations of a payment guarantee to the marketplace through the
 * server. An extension is described as a PendingRequest and handed to sendChangeOnce(), along with
 * one function that sends it and one that looks up whether it has already taken effect. A
 * cancellation goes straight to sendMarketplaceRequest().
 */
#include "hotel/folio/offline_credit.h"

#include "base/date_utils.h"
#include "hotel/calls/marketplace.h"
#include "hotel/calls/send_once.h"
#include "hotel/folio/offline_credit_service.h"
#include "hotel/texts/row_texts.h"

#include "moc_offline_credit.cpp"

RECORDS(OfflineCreditCreate, OfflineCreditCheck, OfflineCreditExtend, OfflineCreditSettle, OfflineCreditCancel,
        OfflineCreditMainDto, OfflineCreditExtendDto, OfflineCreditSettleFeeDto)

QString AbstractOfflineCredit::getErrorMsg() const { return MivoUtil::marketplaceErrorText(errorMsg, errorSubMsg); }

// An "offline credit" is a marketplace's guarantee to pay for a guest after the departure.
void OfflineCreditExtend::send(const OfflineCreditExtend &request, const Callback<> &accepted,
                               const Callback<Fault> &failed)
{
    PendingRequest pending;
    // Extensions of one stay to the 26th and to the 27th share this subject, but their keys
    // differ.
    pending.subject = "credit stay " + request.masterId.toString();
    // The time at which the user started isn't set. So another request with the same content is always a retry.
    pending.key = toJson(request);
    pending.text = Language::text("offline_stay_credit") + u' ' + DateUtils::format(request.checkOut, "YYYY-MM-DD");
    pending.what = QVariant::fromValue(request); // read by findExtension
    const auto extend = [request](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        sendMarketplaceRequest(OfflineCreditFacadeService::extend, request, requestDone, requestFailed);
    };
    // Captures nothing: the stay and the date come from `sent`, so the search doesn't depend on
    // this call's `request`.
    const auto findExtension = [](const PendingRequest &sent, const Callback<bool> &found,
                                  const Callback<Fault> &searchFailed) {
        const auto wanted = toRecord<OfflineCreditExtend>(sent.what);
        const auto checkDeparture = [=](const std::optional<OfflineCreditMainDto> &current) {
            // A later departure counts, too: if the 26th was wanted, a guarantee until the 27th
            // gives true, one until the 25th false. Without a guarantee, it is false.
            const bool isExtended = current && DateUtils::datetimeCompare(current->checkOut, wanted.checkOut) >= 0;
            found(isExtended);
        };
        // A failed search goes to `searchFailed`, so it isn't mistaken for "not extended".
        OfflineCreditFacadeService::findMain(wanted.masterId, {UserManager::sessionContext(), checkDeparture},
                                             searchFailed);
    };
    sendChangeOnce(pending, extend, findExtension, accepted, failed);
}

void OfflineCreditCancel::send(const OfflineCreditCancel &request, const Callback<> &accepted,
                               const Callback<Fault> &failed)
{
    sendMarketplaceRequest(OfflineCreditFacadeService::cancel, request, accepted, failed);
}
