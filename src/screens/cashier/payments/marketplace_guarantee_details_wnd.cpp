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
    (new FormDialog(title, request, fields, [](const Request &entered, const CompletionHandler &done) {
        const Callback<> accepted{UserManager::sessionContext(), [done] {
                                      done();
                                      TheAlert::show(Language::text("credit_done"));
                                  }};
        Request::send(entered, accepted, done);
    }))->open();
}

template <class Request>
Request createGuaranteeChangeRequest(const FMasterDto &stay, const OfflineCreditMainDto &order)
{
    auto request = createRecordWithHotelIds<Request>();
    request.masterId = stay.masterBase.id;
    request.mainId = order.mainId;
    request.tid = order.tid;
    return request;
}

void openCreditGuaranteeExtensionForm(const FMasterDto &stay, const OfflineCreditMainDto &order)
{
    auto request = createGuaranteeChangeRequest<OfflineCreditExtend>(stay, order);
    request.outOrderId = order.outOrderId;
    request.checkOut = stay.masterBase.dep;
    auto *departureInput = new DateTimeField;
    auto *feeInput = new NumericTextinput;
    const auto isLater = [departureInput, until = order.checkOut] { return departureInput->selectedDate() > until; };
    openCreditGuaranteeChangeForm(
        "credit_extend", request,
        {{"checkOut", "leaving_colon", departureInput, {.check = required("credit_extend_later", isLater)}},
         {"extendFee", "amount", feeInput, {.check = required("above_zero", [feeInput] {
                                                return feeInput->value() > 0;
                                            })}}});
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
        const auto text = [](const QString &text) { return new QLabel(text); };
        const auto day = [](const QDateTime &day) { return DateUtils::format(day, DateUtils::dateAndTimeMask); };
        const auto button = [=, this](const char *caption,
                                      void (*press)(const FMasterDto &, const OfflineCreditMainDto &)) {
            auto *button = new QPushButton;
            setText(button, caption);
            connect(button, &QPushButton::clicked, this, [=, this] {
                dismiss();
                press(stay, order);
            });
            return button;
        };
        auto *closeBtn = createPushButton("close_label", this, [this] { dismiss(); });
        Column{Form{"face_scan_order", text(order.outOrderId), lineBreak, "guest_name", text(order.guests), lineBreak,
                    "arriving_colon", text(day(order.checkIn)), lineBreak, "leaving_colon", text(day(order.checkOut)),
                    lineBreak, "credit_room_fee", text(Money(order.totalFee.orZero()).toString()), lineBreak,
                    "credit_other_fee", text(Money(order.otherFee.orZero()).toString())},
               Row{button("credit_extend", openCreditGuaranteeExtensionForm),
                   button("credit_cancel", openCreditGuaranteeCancellationForm), stretch, closeBtn}}
            .attachTo(content());
        quitBtn = closeBtn;
    }
};

} // namespace

void openMarketplaceGuaranteeDetails(const FMasterDto &stay)
{
    OfflineCreditFacadeService::findMain(
        stay.masterBase.id, {UserManager::sessionContext(), [stay](const std::optional<OfflineCreditMainDto> &order) {
                                 if (order)
                                     (new MarketplaceGuaranteeDetailsWnd(stay, *order))->open();
                                 else
                                     TheAlert::show(Language::text("credit_none"));
                             }});
}
