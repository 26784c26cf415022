#include "screens/stay/fields/rate_code_select_view.h"

#include "hotel/rate/rate_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/form_dialog.h"

namespace {

constexpr CodeList SuggestOfferedRate{.acceptsAnyText = true};
QPointer<FormDialog> currentDialog;

} // namespace

void RateCodeSelectView::cancelChoice()
{
    if (currentDialog)
        currentDialog->close(false);
}

void RateCodeSelectView::choose(const QString &rateCodeStr, Callback<QString> proceed)
{
    cancelChoice();
    auto *code = new SuggestDataInput(SuggestOfferedRate, [rateCodeStr](const SuggestCallback &answer) {
        RatecodeFacadeService::listRateCodeByCodes(rateCodeStr, HotelIds().hotel, answer);
    });
    currentDialog = new FormDialog("ratecode_select", QVariantMap(), {{"code", "ratecode_offered", code}},
                                   [proceed](const QVariantMap &row, const CompletionHandler &done) {
                                       done();
                                       proceed(row["code"].toString());
                                   });
    currentDialog->CalloutPanel::open();
}
