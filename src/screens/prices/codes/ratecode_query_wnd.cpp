#include "screens/prices/codes/ratecode_query_wnd.h"

#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/field_table.h"
#include "ui/theme/theme.h"

RatecodeQueryWnd::RatecodeQueryWnd(QWidget *owner)
    : DialogWithResult("rates_find", owner)
    , rateCodeInput(new SuggestDataInput(SuggestMultCodeDescript, createServerListSource("list_ratecode_f")))
{
    arrowStyle = "top"; // the arrow points up to the check box below which this dialog opens
    auto *clearButton = createPushButton("clear", this, [this] {
        rateCodeInput->setText({});
        rateCodeInput->setFocus();
    });
    const auto returnRateCodes = [this] { closeWithResult(rateCodeInput->text().split(u',', Qt::SkipEmptyParts)); };
    // finishEdits() waits until the typed codes are validated.
    const auto buttons = createOkCancelButtons([=, this] { FieldTable::finishEdits(this, {this, returnRateCodes}); });
    auto *buttonRow = static_cast<QBoxLayout *>(buttons.layout);
    buttonRow->insertWidget(0, clearButton);
    content()->setMinimumWidth(Theme::size(380));
    Column{FullWidthForm{"rates_codes", rateCodeInput}, buttons}.attachTo(content());
}
