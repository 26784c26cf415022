/*
 * Lets the user pick one of several rate codes in a small panel. The static entry point builds and
 * opens it, the input gets its list from the rate service, and both buttons end in finish(): OK
 * with the trimmed text, Cancel with an empty one.
 */
#include "screens/stay/rate_code_select_view.h"

#include "hotel/rate/rate_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/theme/theme.h"

#include <QLabel>

namespace {

constexpr CodeList SuggestOfferedRate{.free = true};

}

void RateCodeSelectView::choose(const QString &rateCodeStr, Reply<QString> picked)
{
    // Only the panel of the latest request stays open. The QPointer turns null when its panel is
    // deleted, so close() is never called on one that is gone.
    static QPointer<RateCodeSelectView> last;
    if (last)
        last->close(false);
    last = new RateCodeSelectView(rateCodeStr);
    last->open(nullptr, std::move(picked), false);
}

RateCodeSelectView::RateCodeSelectView(const QString &rateCodeStr)
    : ResultPanel("ratecode_select")
    , ratecodeInput(new SuggestDataInput(SuggestOfferedRate, [rateCodeStr](const SuggestAnswer &answer) {
        RatecodeFacadeService::listRateCodeByCodes(rateCodeStr, HotelIds().hotel, answer);
    }))
{
    auto *okBtn = new QPushButton, *cancelBtn = new QPushButton;
    setText(okBtn, "okLabel");
    setText(cancelBtn, "cancelLabel");
    setDefaultButton(okBtn);
    connect(okBtn, &QPushButton::clicked, this, [this] { finish(ratecodeInput->text().trimmed()); });
    connect(cancelBtn, &QPushButton::clicked, this, [this] { finish({}); });
    ratecodeInput->setMinimumWidth(Theme::size(320));
    auto *caption = new QLabel;
    setCaption(caption, "ratecode_offered");
    Column{caption, ratecodeInput, Row{stretch, okBtn, cancelBtn}}.attachTo(content());
}

// As if the user had gone there: the codes show at once.
void RateCodeSelectView::focusStart() { ratecodeInput->setFocus(Qt::TabFocusReason); }
