#include "screens/cashier/payments/marketplace_guarantee_details_wnd.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/folio/offline_credit_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

#include <QLabel>

namespace {

// Opens a form that sends `request` to the marketplace. The form stays open if the marketplace refuses the request.
template <class Request>
void openCreditGuaranteeChangeForm(const char *title, const Request &request, const QList<FormField> &fields)
{
    const auto send = [](const Request &entered, const CompletionHandler &done) {
        const auto closeAndConfirm = [done] {
            done(); // closes the form
            TheAlert::show(Language::text("credit_done"));
        };
        Request::send(entered, {UserManager::sessionContext(), closeAndConfirm}, done.failureCallback());
    };
    auto *form = new FormDialog(title, request, fields, send);
    form->open();
}

template <class Request>
Request createGuaranteeChangeRequest(const FMasterDto &stay, const OfflineCreditMainDto &order)
{
    auto request = createRecordWithHotelIds<Request>();
    request.masterId = stay.masterBase.id;
    request.mainId = order.mainId;
    request.tid = order.tid; // the marketplace's transaction id
    return request;
}

void openCreditGuaranteeExtensionForm(const FMasterDto &stay, const OfflineCreditMainDto &order)
{
    auto request = createGuaranteeChangeRequest<OfflineCreditExtend>(stay, order);
    request.outOrderId = order.outOrderId;
    request.checkOut = stay.masterBase.dep; // the user can change it
    auto *departureInput = new DateTimeField;
    auto *feeInput = new NumericTextinput;
    const auto isLater = [departureInput, guaranteedUntil = order.checkOut] {
        return departureInput->selectedDate() > guaranteedUntil;
    };
    const auto isFeePositive = [feeInput] { return feeInput->value() > 0; };
    openCreditGuaranteeChangeForm(
        "credit_extend", request,
        {{"checkOut", "leaving_colon", departureInput, {.check = errorUnless("credit_extend_later", isLater)}},
         {"extendFee", "amount", feeInput, {.check = errorUnless("above_zero", isFeePositive)}}});
}

void openCreditGuaranteeCancellationForm(const FMasterDto &stay, const OfflineCreditMainDto &order)
{
    auto request = createGuaranteeChangeRequest<OfflineCreditCancel>(stay, order);
    request.outId = order.outOrderId;
    openCreditGuaranteeChangeForm(
        "credit_cancel", request,
        {{"reasonText", "folio_reason", new QLineEdit, {.check = required("folio_reason_missing")}}});
}

class MarketplaceGuaranteeDetailsWnd : public AbstractWnd
{
public:
    MarketplaceGuaranteeDetailsWnd(const FMasterDto &stay, const OfflineCreditMainDto &order)
        : AbstractWnd("offline_stay_credit")
    {
        const auto createLabel = [](const QString &text) { return new QLabel(text); };
        const auto createTimeLabel = [](const QDateTime &time) {
            return new QLabel(DateUtils::format(time, DateUtils::dateAndTimeMask));
        };
        const auto createAmountLabel = [](Num amount) { return new QLabel(Money(amount.orZero()).toString()); };
        using FormOpener = void (*)(const FMasterDto &, const OfflineCreditMainDto &);
        const auto createFormButton = [=, this](const char *caption, FormOpener openForm) {
            return createPushButton(caption, this, [=, this] {
                dismiss(); // deletes the window only later: this function and its `stay` and `order` still exist below
                openForm(stay, order);
            });
        };
        auto *closeBtn = createPushButton("close_label", this, [this] { dismiss(); });
        Column{Form{"face_scan_order" /* "Order no." */, createLabel(order.outOrderId), lineBreak, "guest_name",
                    createLabel(order.guests), lineBreak, "arriving_colon", createTimeLabel(order.checkIn), lineBreak,
                    "leaving_colon", createTimeLabel(order.checkOut), lineBreak, "credit_room_fee",
                    createAmountLabel(order.totalFee), lineBreak, "credit_other_fee",
                    createAmountLabel(order.otherFee)},
               Row{createFormButton("credit_extend", openCreditGuaranteeExtensionForm),
                   createFormButton("credit_cancel", openCreditGuaranteeCancellationForm), stretch, closeBtn}}
            .attachTo(content());
        focusWhenOpened(closeBtn);
    }
};

} // namespace

void openMarketplaceGuaranteeDetails(const FMasterDto &stay)
{
    const auto showGuarantee = [stay](const std::optional<OfflineCreditMainDto> &order) {
        if (!order) {
            TheAlert::show(Language::text("credit_none"));
            return;
        }
        auto *details = new MarketplaceGuaranteeDetailsWnd(stay, *order);
        details->open();
    };
    OfflineCreditFacadeService::findMain(stay.masterBase.id, {UserManager::sessionContext(), showGuarantee});
}
