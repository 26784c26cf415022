#include "screens/stay/fields/rate_code_select_view.h"

#include "hotel/rate/rate_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/form_dialog.h"
#include "ui/input/type_ahead.h"

namespace {

// The user can also type a rate code that isn't in the list.
constexpr CodeListDefinition offeredRateListDefinition{.acceptsAnyText = true};
QPointer<FormDialog> rateCodeDialog;

} // namespace

void RateCodeSelectView::closeDialog()
{
    if (rateCodeDialog)
        rateCodeDialog->dismiss();
}

void RateCodeSelectView::openDialog(const QString &rateCodeStr, Callback<QString> proceed)
{
    closeDialog();
    auto *code = new SuggestDataInput(offeredRateListDefinition, [rateCodeStr](const SuggestedRecordsCallback &answer) {
        RatecodeFacadeService::listRateCodeByCodes(rateCodeStr, HotelIds().hotel, answer);
    });
    const auto reportSelectedCode = [proceed](const QVariantMap &row, const CompletionHandler &done) {
        done();
        proceed(row["code"].toString());
    };
    const QVariantMap noInitialValues;
    rateCodeDialog =
        new FormDialog("ratecode_select", noInitialValues, {{"code", "ratecode_offered", code}}, reportSelectedCode);
    rateCodeDialog->CalloutPanel::open();      // not modal, unlike FormDialog::open()
    TypeAhead::requireReading(rateCodeDialog); // the user may be typing in the next field
}
