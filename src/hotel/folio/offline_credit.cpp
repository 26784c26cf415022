#include "hotel/folio/offline_credit.h"

#include "base/date_utils.h"
#include "hotel/calls/marketplace.h"
#include "hotel/calls/send_once.h"
#include "hotel/folio/offline_credit_service.h"
#include "hotel/texts/row_texts.h"

#include "moc_offline_credit.cpp"

RECORDS(OfflineCreditCreate, OfflineCreditCheck, OfflineCreditExtend, OfflineCreditSettle, OfflineCreditCancel,
        OfflineCreditMainDto, OfflineCreditExtendDto, OfflineCreditSettleFeeDto)

QString AbstractOfflineCredit::getErrorMsg() const { return MivoUtil::marketplaceFailure(errorMsg, errorSubMsg); }

void OfflineCreditExtend::send(const OfflineCreditExtend &request, const Callback<> &accepted,
                               const Callback<Fault> &failed)
{
    PendingRequest order;
    order.subject = "credit stay " + request.masterId.toString();
    order.key = toJson(request);
    order.text = Language::text("offline_stay_credit") + u' ' + DateUtils::format(request.checkOut, "YYYY-MM-DD");
    order.what = QVariant::fromValue(request);
    const auto extend = [request](const Callback<> &done, const Callback<Fault> &failed) {
        sendMarketplaceRequest(OfflineCreditFacadeService::extend, request, done, failed);
    };
    const auto find = [](const PendingRequest &sent, const Callback<bool> &found, const Callback<Fault> &failed) {
        const auto wanted = toRecord<OfflineCreditExtend>(sent.what);
        const auto look = [=](const std::optional<OfflineCreditMainDto> &now) {
            found(now && DateUtils::datetimeCompare(now->checkOut, wanted.checkOut) >= 0);
        };
        OfflineCreditFacadeService::findMain({}, wanted.masterId, {UserManager::sessionContext(), look}, failed);
    };
    sendOnce(order, extend, find, accepted, failed);
}

void OfflineCreditCancel::send(const OfflineCreditCancel &request, const Callback<> &accepted,
                               const Callback<Fault> &failed)
{
    sendMarketplaceRequest(OfflineCreditFacadeService::cancel, request, accepted, failed);
}
