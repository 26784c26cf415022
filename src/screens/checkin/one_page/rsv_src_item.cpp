#include "screens/checkin/one_page/rsv_src_item.h"

#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_locks.h"
#include "screens/reservation/block_fields.h"
#include "ui/fields/amount_inputs.h"
#include "ui/hands/shortcut.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QPushButton>

RsvSrcItem::RsvSrcItem(ShownStay &stay)
    : pricing([&stay]() -> FMasterDto & { return *stay; }, Pricing::ForGuestType)
    , stay(stay)
    , prices(stay, pricing, "resrv!ratechange")
    , closeButton(new QPushButton(icon("delete"), {}))
{
    // The rate code stands with what it depends on, the price beside it.
    const auto &fields = prices.fields();
    const auto isPrice = [](const FormField &field) { return field.name != "ratecode"; };
    const auto price = std::find_if(fields.begin(), fields.end(), isPrice);
    room = new BlockFields(this, stay, pricing, {fields.begin(), price});
    rates = new FieldTable(this, {price, fields.end()});
    setLook(this, "card");
    setLook(closeButton, "link");
    setTip(closeButton, "delete_label");
    closeButton->setFocusPolicy(Qt::ClickFocus);
    shortcut(this, closeButton, Qt::ALT | Qt::Key_Delete);
    auto inPlace = closeButton->sizePolicy();
    inPlace.setRetainSizeWhenHidden(true); // the rows stand in line
    closeButton->setSizePolicy(inPlace);
    auto days = room->rooms->form(3), costs = rates->form();
    for (auto *form : {days.operator->(), costs.operator->()}) {
        form->measures.paddingLeft = form->measures.paddingTop = 0;
        form->measures.horizontalGap = form->measures.verticalGap = 8;
    }
    days->measures.paddingRight.reset();
    Row all{days, {costs, 1}, closeButton};
    all->setContentsMargins(Theme::size(12), Theme::size(12), Theme::size(4), Theme::size(4));
    all.attachTo(this);

    for (auto *table : {room->rooms, rates})
        connect(table, &FieldTable::edited, this, [this, table](const QByteArray &name) {
            if (table == room->rooms && name != "ratecode")
                return; // the days and the rooms take themselves
            table->take(this->stay->rsvSrcList[pricing.shownBlock()], name);
            pricing.chosen();
            follow();
        });
    connect(&pricing, &Pricing::changed, this, &RsvSrcItem::follow);
    connect(&prices, &PriceFields::typed, this, &RsvSrcItem::follow);
    connect(closeButton, &QPushButton::clicked, this, &RsvSrcItem::removed);
}

void RsvSrcItem::load(int index, const RsvSrcItem &first)
{
    pricing.load(stay.loaded(), index);
    pricing.join(first.pricing);
    room->setPageValues();
    rates->show(stay->rsvSrcList[index]);
    prices.follow(rates);
    prices.follow(room->rooms);
    closeButton->setVisible(index > 0);
    closeButton->setEnabled(!StayLocks(*stay).all && !stay->isTaobaoface() && !pricing.isArranged());
}

// What the record has now.
void RsvSrcItem::follow()
{
    prices.follow(rates);
    prices.follow(room->rooms);
    stay.edited();
}

void RsvSrcItem::getPageValue() { room->getPageValues(); }

bool RsvSrcItem::refuseFault()
{
    pricing.askAgain(); // whoever saves waits for the answer
    const auto fault = faultOf(*stay, pricing.shownBlock(), stay.loaded());
    if (auto *input = fault.field ? room->input(fault.field) : nullptr)
        return refuseField(input, fault.text);
    return true;
}

QList<FieldTable *> RsvSrcItem::forms() const
{
    return pricing.isArranged() ? QList<FieldTable *>() : QList{room->rooms, rates};
}

void RsvSrcItem::confirm(const Reply<> &allowed) { room->confirm(allowed); }

void RsvSrcItem::focusRmtype() { room->input("rmtype")->setFocus(Qt::TabFocusReason); }
