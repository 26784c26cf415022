#include "screens/checkin/one_page/rsv_src_item.h"

#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_field_locks.h"
#include "screens/reservation/block_fields.h"
#include "ui/fields/amount_inputs.h"
#include "ui/input/shortcut.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QPushButton>

// A block is a number of rooms with the same type, dates and price. The server calls it RsvSrc.
RsvSrcItem::RsvSrcItem(ShownStay &stay)
    : pricing([&stay]() -> FMasterDto & { return *stay; }, Pricing::SelectGuestType)
    , stay(stay)
    , priceFields(stay, pricing, "resrv!ratechange") // the permission to change prices
    , closeButton(new QPushButton(icon("delete"), {}))
{
    // The row consists of two forms. The left one contains the dates, the room type and the rate code, which depends on
    // them. The right one contains the price and the fields after it.
    const auto &fields = priceFields.fields(); // begins with the rate code
    const auto isPriceField = [](const FormField &field) { return field.name != "ratecode"; };
    const auto firstPriceField = std::find_if(fields.begin(), fields.end(), isPriceField);
    blockForm = new BlockFields(this, stay, pricing, {fields.begin(), firstPriceField});
    rateFields = new FieldTable(this, {firstPriceField, fields.end()});
    setStyleClass(this, "card");
    setStyleClass(closeButton, "link");
    setTip(closeButton, "delete_label");
    closeButton->setFocusPolicy(Qt::ClickFocus);
    bindShortcut(this, closeButton, Qt::ALT | Qt::Key_Delete);
    auto policy = closeButton->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // keeps the rows aligned
    closeButton->setSizePolicy(policy);
    constexpr int blockFieldsPerRow = 3;
    const auto blockFormLayout = blockForm->fieldTable->form(blockFieldsPerRow), rateFormLayout = rateFields->form();
    for (const auto &form : {blockFormLayout, rateFormLayout}) {
        form->measures.paddingLeft = form->measures.paddingTop = 0;
        form->measures.horizontalGap = form->measures.verticalGap = 8;
    }
    blockFormLayout->measures.paddingRight.reset(); // with a margin, the fields would use the whole width
    Row rowLayout{blockFormLayout, {rateFormLayout, 1}, closeButton};
    rowLayout->setContentsMargins(Theme::size(12), Theme::size(12), Theme::size(4), Theme::size(4));
    rowLayout.attachTo(this);

    for (auto *table : {blockForm->fieldTable, rateFields})
        connect(table, &FieldTable::edited, this, [this, table](const QByteArray &name) {
            // BlockFields itself writes the dates and rooms into the record.
            const bool isWrittenByBlockFields = table == blockForm->fieldTable && name != "ratecode";
            if (isWrittenByBlockFields)
                return;
            table->writeFieldTo(this->stay->rsvSrcList[pricing.blockIndex()], name);
            pricing.handleEditedRateFields();
            updatePriceFields();
        });
    connect(&pricing, &Pricing::rateFieldsRecalculated, this, &RsvSrcItem::updatePriceFields);
    connect(&priceFields, &PriceFields::priceEdited, this, &RsvSrcItem::updatePriceFields);
    connect(closeButton, &QPushButton::clicked, this, &RsvSrcItem::blockRemovalRequested);
}

void RsvSrcItem::showBlock(int index, const RsvSrcItem &first)
{
    pricing.resetForLoadedStay(stay.loadedRecord(), index);
    const bool isFirstBlock = index == 0;
    if (!isFirstBlock)
        pricing.copyPayerFromOtherBlock(first.pricing); // a new row doesn't know the payer yet
    blockForm->showBlock();
    rateFields->show(stay->rsvSrcList[index]);
    priceFields.showRecord(rateFields);
    priceFields.showRecord(blockForm->fieldTable);
    closeButton->setVisible(index > 0);
    const bool isMarketplaceOrder = stay->isTaobaoface(); // its rooms are fixed
    closeButton->setEnabled(!StayFieldLocks(*stay).areAllFieldsLocked && !isMarketplaceOrder &&
                            !pricing.hasBlockAssignedRooms());
}

void RsvSrcItem::updatePriceFields()
{
    priceFields.showRecord(rateFields);
    priceFields.showRecord(blockForm->fieldTable); // contains the rate code
    stay.notifyRecordChanged();
}

void RsvSrcItem::getPageValue() { blockForm->writeEditsToBlock(); }

bool RsvSrcItem::validate()
{
    pricing.retryPriceQuery(); // if the last query has failed; a save waits for the reply
    const auto error = validateBlock(*stay, pricing.blockIndex(), stay.loadedRecord());
    if (!error.field)
        return true;
    auto *input = blockForm->findInputByFieldName(error.field);
    const bool isPriceField = !input; // the page validates these fields later: see formsToValidate()
    if (isPriceField)
        return true;
    return rejectField(input, error.text);
}

QList<FieldTable *> RsvSrcItem::formsToValidate() const
{
    const bool isRateFixed = pricing.hasBlockAssignedRooms(); // rooms with a guest or a number keep their rate
    return isRateFixed ? QList<FieldTable *>() : QList{blockForm->fieldTable, rateFields};
}

void RsvSrcItem::confirmUpgradeAndValidatePrice(const Callback<> &allowed)
{
    blockForm->confirmUpgradeAndValidatePrice(allowed);
}

void RsvSrcItem::focusRoomTypeField() { blockForm->findInputByFieldName("rmtype")->setFocus(Qt::TabFocusReason); }
