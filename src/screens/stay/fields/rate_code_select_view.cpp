#include "screens/stay/fields/rate_code_select_view.h"

#include "hotel/rate/rate_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/form_dialog.h"

namespace {

constexpr CodeList SuggestOfferedRate{.free = true};
QPointer<FormDialog> last;

} // namespace

void RateCodeSelectView::withdraw()
{
    if (last)
        last->close(false);
}

void RateCodeSelectView::choose(const QString &rateCodeStr, Reply<QString> picked)
{
    withdraw();
    auto *code = new SuggestDataInput(SuggestOfferedRate, [rateCodeStr](const SuggestAnswer &answer) {
        RatecodeFacadeService::listRateCodeByCodes(rateCodeStr, HotelIds().hotel, answer);
    });
    last = new FormDialog("ratecode_select", QVariantMap(), {{"code", "ratecode_offered", code}},
                          [picked](const QVariantMap &row, const Done &done) {
                              done();
                              picked(row["code"].toString());
                          });
    last->CalloutPanel::open();
}
