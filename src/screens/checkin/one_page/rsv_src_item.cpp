#include "screens/checkin/one_page/rsv_src_item.h"

#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_field_locks.h"
#include "screens/reservation/block_fields.h"
#include "ui/fields/amount_inputs.h"
#include "ui/input/shortcut.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QPushButton>

RsvSrcItem::RsvSrcItem(ShownStay &stay)
    : pricing([&stay]() -> FMasterDto & { return *stay; }, Pricing::ByGuestType)
    , stay(stay)
    , prices(stay, pricing, "resrv!ratechange")
    , closeButton(new QPushButton(icon("delete"), {}))
{
    // The rate code is placed with the dates and the room type, on which it depends. The price and the other
    // fields are placed beside them.
    const auto &fields = prices.fields();
    const auto isPrice = [](const FormField &field) { return field.name != "ratecode"; };
    const auto price = std::find_if(fields.begin(), fields.end(), isPrice);
    room = new BlockFields(this, stay, pricing, {fields.begin(), price});
    rateFields = new FieldTable(this, {price, fields.end()});
    setStyleClass(this, "card");
    setStyleClass(closeButton, "link");
    setTip(closeButton, "delete_label");
    closeButton->setFocusPolicy(Qt::ClickFocus);
    bindShortcut(this, closeButton, Qt::ALT | Qt::Key_Delete);
    auto policy = closeButton->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // keeps the rows aligned
    closeButton->setSizePolicy(policy);
    auto days = room->blockFields->form(3), costs = rateFields->form();
    for (auto *form : {days.operator->(), costs.operator->()}) {
        form->measures.paddingLeft = form->measures.paddingTop = 0;
        form->measures.horizontalGap = form->measures.verticalGap = 8;
    }
    days->measures.paddingRight.reset();
    Row all{days, {costs, 1}, closeButton};
    all->setContentsMargins(Theme::size(12), Theme::size(12), Theme::size(4), Theme::size(4));
    all.attachTo(this);

    for (auto *table : {room->blockFields, rateFields})
        connect(table, &FieldTable::edited, this, [this, table](const QByteArray &name) {
            if (table == room->blockFields && name != "ratecode")
                return; // BlockFields writes its own fields: the dates and rooms
            table->writeTo(this->stay->rsvSrcList[pricing.blockIndex()], name);
            pricing.applySelection();
            updateFields();
        });
    connect(&pricing, &Pricing::changed, this, &RsvSrcItem::updateFields);
    connect(&prices, &PriceFields::priceEdited, this, &RsvSrcItem::updateFields);
    connect(closeButton, &QPushButton::clicked, this, &RsvSrcItem::removed);
}

void RsvSrcItem::load(int index, const RsvSrcItem &first)
{
    pricing.load(stay.loaded(), index);
    pricing.copyPayer(first.pricing);
    room->setPageValues();
    rateFields->show(stay->rsvSrcList[index]);
    prices.updateFields(rateFields);
    prices.updateFields(room->blockFields);
    closeButton->setVisible(index > 0);
    closeButton->setEnabled(!StayFieldLocks(*stay).all && !stay->isTaobaoface() && !pricing.isArranged());
}

void RsvSrcItem::updateFields()
{
    prices.updateFields(rateFields);
    prices.updateFields(room->blockFields);
    stay.notifyEdited();
}

void RsvSrcItem::getPageValue() { room->getPageValues(); }

bool RsvSrcItem::validate()
{
    pricing.retryPrice(); // a save waits for the reply
    const auto fault = validateBlock(*stay, pricing.blockIndex(), stay.loaded());
    if (auto *input = fault.field ? room->input(fault.field) : nullptr)
        return rejectField(input, fault.text);
    return true;
}

QList<FieldTable *> RsvSrcItem::forms() const
{
    return pricing.isArranged() ? QList<FieldTable *>() : QList{room->blockFields, rateFields};
}

void RsvSrcItem::confirm(const Callback<> &allowed) { room->confirmUpgradeAndPrice(allowed); }

void RsvSrcItem::focusRmtype() { room->input("rmtype")->setFocus(Qt::TabFocusReason); }
