#include "screens/stay/record/rmno_change_upgrade_view.h"

#include "base/text/language.h"
#include "hotel/rate/pricing.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/theme.h"

#include <QLabel>

// The results of the dialog.
static constexpr bool freeUpgrade = true, paidUpgrade = false;

RmnoChangeUpgradeView::RmnoChangeUpgradeView(const RoomTypeAndNumber &before, const RoomTypeAndNumber &after,
                                             Pricing &pricing)
    : DialogWithResult("master_upgrade")
    , oldRate(pricing.pricedFields().realRate)
    , newRateLabel(new QLabel)
    , freeButton(createPushButton("master_upgrade_free", this, [this] { closeWithResult(freeUpgrade); }))
    , paidButton(createPushButton("master_upgrade_paid", this, [this] { closeWithResult(paidUpgrade); }))
{
    const auto createRoomLine = [](const RoomTypeAndNumber &room, QLabel *rate) {
        Row cells{noMargin};
        for (const auto &code : {room.rmno, room.rmtype})
            if (!code.isEmpty()) { // a reserved room may have no number yet
                auto *cell = new QLabel(code);
                cell->setMinimumWidth(Theme::size(60));
                cells->addWidget(cell);
            }
        cells->addWidget(rate, 1);
        return cells;
    };
    for (auto *answerButton : {freeButton, paidButton})
        answerButton->setEnabled(false); // until the new price is known
    Column{Form{"log_before", createRoomLine(before, new QLabel(oldRate.toString())), lineBreak, "log_after",
                createRoomLine(after, newRateLabel)},
           Row{stretch, freeButton, paidButton}}
        .attachTo(content());
    fetchPriceOfRoomType(pricing, after.rmtype, {this, &RmnoChangeUpgradeView::showNewRate});
}

void RmnoChangeUpgradeView::showNewRate(Money newRate)
{
    newRateLabel->setText(newRate.hasValue() ? newRate.toString() : Language::text("house_price_no_define"));
    freeButton->setEnabled(true);
    paidButton->setEnabled(newRate.hasValue()); // the guest can't pay an unknown price
    TypeAhead::requireReading(this);            // the user hasn't seen the new price yet
    // If the new room costs more, both answers are common, so Enter must not choose one of them.
    const bool costsMore = newRate.hasValue() && oldRate.hasValue() && newRate > oldRate;
    if (costsMore)
        return moveFocusToContainer();
    // A room that costs no more isn't an upgrade. The guest then usually pays the new price, or else keeps the old one.
    const bool costsNoMore = newRate.hasValue() && newRate <= oldRate;
    if (costsNoMore) {
        setTitleText(Language::text("change_house_title"));
        setText(freeButton, "master_upgrade_keep");
    }
    auto *defaultAnswer = costsNoMore ? paidButton : freeButton; // free if one of the prices is unknown
    setDefaultButton(defaultAnswer);
    defaultAnswer->setFocus(Qt::OtherFocusReason);
}
