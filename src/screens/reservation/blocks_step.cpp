#include "screens/reservation/blocks_step.h"

#include "base/text/language.h"
#include "hotel/rate/pricing.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/options.h"
#include "screens/profiles/company_input.h"
#include "screens/reservation/block_fields.h"
#include "screens/stay/fields/rate_fields.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/input/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

namespace {

enum StayClassButton { NoStayClassButton = -1, OrdinaryStayButton, GroupButton, LongStayButton };
constexpr QLatin1String stayClassCodeByButton[] = {StayClass::ORDINARY, StayClass::GROUP, StayClass::LONG_STAY};

} // namespace

BlocksStep::BlocksStep(ShownStay &stay, Pricing &pricing, RateFields *fields)
    : StayScreenStep(stay)
    , pricing(pricing)
    , fields(fields)
    , btnbar(new SingleChoiceButtonBar({}, 60))
    , rbgRsvClass(new SingleChoiceButtonBar({"trav_guest", "group", "long_package"}))
    , addResrvBtn(new QPushButton(icon("add"), {}))
    , delResrvBtn(new QPushButton(icon("delete"), {}))
    , blockForm(new BlockFields(this, stay, pricing))
{
    setText(addResrvBtn, "resrv_add_block");
    setTip(delResrvBtn, "delete_label");
    bindShortcut(addResrvBtn, Qt::ALT | Qt::Key_A);
    bindShortcut(delResrvBtn, Qt::ALT | Qt::Key_Delete);
    for (auto *button : {addResrvBtn, delResrvBtn})
        button->setFocusPolicy(Qt::ClickFocus);

    auto form = blockForm->fieldTable->form(TwoFieldsPerLine);
    FormLayout *formLayout = form.get();
    fields->rateFieldTable->addFieldsToLayout(formLayout, TwoFieldsPerLine);
    formLayout->measures.maxHeaderWidth = 140;
    Column{Row{btnbar, addResrvBtn, delResrvBtn, stretch, rbgRsvClass}, form, stretch}.attachTo(this);
    connectControls();
}

void BlocksStep::connectControls()
{
    connect(btnbar, &SingleChoiceButtonBar::changedByUser, this, &BlocksStep::selectBlockIfCurrentIsValid);
    connect(addResrvBtn, &QPushButton::clicked, this, [this] {
        FieldTable::finishEdits(this, {contextWhileOpen(), [this] { addBlock(); }});
    });
    connect(delResrvBtn, &QPushButton::clicked, this, &BlocksStep::deleteCurrentBlock);
    // Updates the fields, because the guest step may have changed the arrival time.
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        const bool isBlockLoaded = pricing.blockIndex() < stay->rsvSrcList.size();
        if (!openFlag() && isBlockLoaded)
            blockForm->fieldTable->showChangesMadeOutsideForm(currentBlock());
    });
    connect(rbgRsvClass, &SingleChoiceButtonBar::changedByUser, this, &BlocksStep::applySelectedStayClass);
    connect(rbgRsvClass, &SingleChoiceButtonBar::selectionFinished, this, [this] { blockForm->setFocus(); });
}

void BlocksStep::selectBlockIfCurrentIsValid(int index)
{
    btnbar->setSelectedIndex(pricing.blockIndex()); // until the current block is validated
    FieldTable::finishEdits(this, {contextWhileOpen(), [this, index] { applyEditsAndShowBlock(index); }});
}

void BlocksStep::applySelectedStayClass(int button)
{
    getPageValues();
    const auto previousDays = pricing.pricedFields().stayPeriod();
    pricing.applySelectedStayClass(stayClassCodeByButton[button]);
    // Some classes, such as a long stay, change the number of nights. When the user changes the arrival later, this
    // number stays the same, as if the user had entered it.
    const auto days = pricing.pricedFields().stayPeriod();
    if (days != previousDays)
        currentBlock().length = {.nights = days.nights()};
    showCurrentBlock();
    blockForm->applyEditsAndFetchPrice();
}

RsvSrc &BlocksStep::currentBlock() { return stay->rsvSrcList[pricing.blockIndex()]; }

void BlocksStep::setPageValues()
{
    if (stay->masterBase.rsvClass == StayClass::GROUP)
        rbgRsvClass->setSelectedIndex(GroupButton);
    else if (stay->isDayuse())
        rbgRsvClass->setSelectedIndex(NoStayClassButton); // there is no button for a day use
    else
        rbgRsvClass->setSelectedIndex(pricing.rateKind().isLongStay() ? LongStayButton : OrdinaryStayButton);
    showCurrentBlock();
    fields->setPageValues();
}

void BlocksStep::showCurrentBlock()
{
    QStringList blockNumbers;
    for (int i = 1; i <= stay->rsvSrcList.size(); ++i)
        blockNumbers.append(QString::number(i));
    btnbar->setTexts(blockNumbers);
    btnbar->setSelectedIndex(pricing.blockIndex());
    blockForm->setPageValues();
    updateFieldLocks();
}

void BlocksStep::opened()
{
    stay->selectedStepName = stepName;
    const bool isLongStayOnly = stay->isNew() && isOptionOn("walkin", "room_long");
    for (const int button : {OrdinaryStayButton, GroupButton})
        rbgRsvClass->button(button)->setVisible(!isLongStayOnly);
    fields->opened();
    updateFieldLocks();
    // If no field is editable, the button of the block gets the focus, so that the focus stays in this step.
    if (!blockForm->setFocus())
        btnbar->button(pricing.blockIndex())->setFocus(Qt::TabFocusReason);
}

// Focuses the arrival. If the arrival can't be edited, focuses no other field: a date that the user types next would
// end up in the field for the number of rooms or the time.
bool BlocksStep::focusPreferredInitialField()
{
    if (blockForm->isArrivalEditable())
        blockForm->setFocus();
    else
        btnbar->button(pricing.blockIndex())->setFocus(Qt::TabFocusReason);
    return true;
}

void BlocksStep::updateFieldLocks()
{
    const StayFieldLocks locks(*stay);
    const bool hasAssignedRooms = pricing.hasBlockAssignedRooms();
    const bool canEditBlocks = !locks.areAllFieldsLocked && !stay->isTaobaoface();
    // A new reservation for rooms that the user has selected on the room board contains them in `value`.
    const bool hasRoomsFromBoard = stay->isNew() && stay->value.isValid();
    blockForm->updateFieldLocks();
    addResrvBtn->setEnabled(canEditBlocks && !hasRoomsFromBoard);
    delResrvBtn->setEnabled(canEditBlocks && !hasAssignedRooms && stay->rsvSrcList.size() > 1);
    rbgRsvClass->setEnabled(!locks.isRateLocked && !hasAssignedRooms);
}

void BlocksStep::getPageValues()
{
    blockForm->getPageValues();
    fields->getPageValues();
}

int BlocksStep::shownGuestOrBlockIndex(const FMasterDto &record) const
{
    const int shownIndex = pricing.blockIndex();
    const auto shownId = stay->rsvSrcList.value(shownIndex).id;
    const auto &blocks = record.rsvSrcList;
    const auto shownBlock = std::ranges::find(blocks, shownId, &RsvSrc::id);
    const bool isBlockSaved = shownId > 0;
    return isBlockSaved && shownBlock != blocks.end() ? int(shownBlock - blocks.begin()) : shownIndex;
}

void BlocksStep::showGuestOrBlockAtIndex(int index)
{
    if (index != pricing.blockIndex() && index < stay->rsvSrcList.size())
        applyEditsAndShowBlock(index);
}

void BlocksStep::applyEditsAndShowBlock(int index)
{
    getPageValues();
    showBlock(index);
}

void BlocksStep::showBlock(int index)
{
    pricing.resetForLoadedStay(stay.loadedRecord(), index);
    showCurrentBlock();
    fields->setPageValues();
}

void BlocksStep::addBlock()
{
    if (!addResrvBtn->isEnabled())
        return;
    if (stay->rsvSrcList.size() >= maxBlocks) {
        TheAlert::show(Language::text("beyong_most_limit"));
        return;
    }
    getPageValues();
    stay->rsvSrcList.append(copyAsNewBlock(currentBlock()));
    applyEditsAndShowBlock(int(stay->rsvSrcList.size()) - 1);
    updateReservationFromBlocks(*stay);
    stay.notifyRecordChanged();
    blockForm->setFocus();
}

void BlocksStep::deleteCurrentBlock()
{
    const int index = pricing.blockIndex();
    const auto showPreviousBlock = [this, index] {
        pricing.resetForLoadedStay(stay.loadedRecord(), qMax(0, index - 1));
        updateReservationFromBlocks(*stay);
        showCurrentBlock();
        fields->setPageValues();
        stay.notifyRecordChanged();
    };
    confirmAndDeleteBlock(stay, index, {contextWhileOpen(), showPreviousBlock});
}

QWidget *BlocksStep::findInputByFieldName(QByteArrayView rejectedField) const
{
    if (auto *input = blockForm->findInputByFieldName(rejectedField))
        return input;
    const std::pair<const char *, QWidget *> rateInputs[] = {
        {"ratecodeCategory", fields->codeInput("ratecodeCategory")},
        {"company", fields->rateCategoryFields.companyInput},
        {"memberNo", fields->rateCategoryFields.vipnoInput},
        {"ratecode", fields->codeInput("ratecode")},
        {"realRate", fields->priceFields.todayprice},
        {"dscReason", fields->codeInput("dscReason")}};
    for (const auto &[field, input] : rateInputs)
        if (rejectedField == field)
            return input;
    return nullptr;
}

bool BlocksStep::validateBlocks()
{
    for (int i = 0; i < stay->rsvSrcList.size(); ++i) {
        const auto error = validateBlock(*stay, i, stay.loadedRecord());
        const QByteArrayView rejectedField(error.field);
        // If a block has no arrival time of its own, the time belongs to the guest step, which validates it.
        const bool isFieldOfGuestStep =
            !openFlag() && rejectedField == "arrTime" && !hasBlockOwnArrivalTime(stay->rsvSrcList[i], *stay);
        if (rejectedField.isNull() || isFieldOfGuestStep)
            continue;
        if (i != pricing.blockIndex())
            applyEditsAndShowBlock(i);
        // If the user can't enter a price, they have to select another rate code.
        if (rejectedField == "realRate" && !fields->priceFields.todayprice->editable())
            return rejectField(fields->codeInput("ratecode"), "house_price_no_define");
        if (auto *input = findInputByFieldName(rejectedField))
            return rejectField(input, error.text);
    }
    return true;
}

bool BlocksStep::isAwaitingReply() const { return pricing.isWaitingForRatecode(); }

bool BlocksStep::validate()
{
    return validateBlocks() && (pricing.hasBlockAssignedRooms() || validateForms({fields->rateFieldTable}));
}

void BlocksStep::runSaveChecks(const Callback<> &allowed)
{
    const int initialIndex = pricing.blockIndex();
    blockForm->confirmUpgradeAndValidatePrice(
        {this, [this, initialIndex, allowed] { checkPricesFromBlockOnwards(0, initialIndex, allowed); }});
}

void BlocksStep::checkPricesFromBlockOnwards(int index, int initialIndex, const Callback<> &allowed)
{
    if (index == initialIndex)
        ++index;
    if (index < stay->rsvSrcList.size()) {
        showBlock(index); // so that the user sees errors at its fields
        return blockForm->confirmUpgradeAndValidatePrice(
            {this, [=, this] { checkPricesFromBlockOnwards(index + 1, initialIndex, allowed); }});
    }
    if (pricing.blockIndex() != initialIndex)
        showBlock(initialIndex);
    if (validateBlocks())
        allowed();
}
