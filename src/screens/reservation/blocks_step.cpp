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
constexpr int blockButtonWidth = 60;

} // namespace

BlocksStep::BlocksStep(ShownStay &stay, Pricing &pricing, RateFields *rateFields)
    : StayScreenStep(stay)
    , pricing(pricing)
    , rateFields(rateFields)
    , btnbar(new SingleChoiceButtonBar({}, blockButtonWidth)) // a button for each block
    , rbgRsvClass(new SingleChoiceButtonBar({"trav_guest" /* "Individual" */, "group", "long_package"}))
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
    rateFields->rateFieldTable->addFieldsToLayout(form.get(), TwoFieldsPerLine);
    form->measures.maxHeaderWidth = longCaptionWidth;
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
    // While another step is open, it may change the block. For example, the guest step changes the arrival time.
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        const bool isThisStepOpen = openFlag();
        const bool isCurrentBlockDeleted = pricing.blockIndex() >= stay->rsvSrcList.size();
        if (!isThisStepOpen && !isCurrentBlockDeleted)
            blockForm->fieldTable->showChangesMadeOutsideForm(currentBlock());
    });
    connect(rbgRsvClass, &SingleChoiceButtonBar::changedByUser, this, &BlocksStep::applySelectedStayClass);
    connect(rbgRsvClass, &SingleChoiceButtonBar::selectionFinished, this, [this] { blockForm->setFocus(); });
}

void BlocksStep::selectBlockIfCurrentIsValid(int index)
{
    btnbar->setSelectedIndex(pricing.blockIndex()); // the current block stays selected until it is validated
    FieldTable::finishEdits(this, {contextWhileOpen(), [this, index] { applyEditsAndShowBlock(index); }});
}

void BlocksStep::applySelectedStayClass(int button)
{
    getPageValues(); // writes the fields into the record
    const auto previousDays = pricing.pricedFields().stayPeriod();
    pricing.applySelectedStayClass(stayClassCodeByButton[button]);
    // Some classes, such as a long stay, change the number of nights. When the user changes the arrival later, this
    // number stays the same, as if the user had entered it.
    const auto days = pricing.pricedFields().stayPeriod();
    if (days != previousDays)
        currentBlock().length = {.nights = days.nights()};
    updateBlockButtonsAndFields();
    blockForm->applyEditsAndFetchPrice();
}

RsvSrc &BlocksStep::currentBlock() { return stay->rsvSrcList[pricing.blockIndex()]; }

void BlocksStep::setPageValues()
{
    if (stay->masterBase.rsvClass == StayClass::GROUP)
        rbgRsvClass->setSelectedIndex(GroupButton);
    else if (stay->isDayuse())
        rbgRsvClass->setSelectedIndex(NoStayClassButton); // no button for a day use, which is sold by the hour
    else
        rbgRsvClass->setSelectedIndex(pricing.rateKind().isLongStay() ? LongStayButton : OrdinaryStayButton);
    updateBlockButtonsAndFields();
    rateFields->setPageValues();
}

void BlocksStep::updateBlockButtonsAndFields()
{
    QStringList blockNumbers;
    for (int i = 1; i <= stay->rsvSrcList.size(); ++i)
        blockNumbers.append(QString::number(i));
    btnbar->setTexts(blockNumbers);
    btnbar->setSelectedIndex(pricing.blockIndex());
    blockForm->showBlock();
    updateFieldLocks();
}

void BlocksStep::opened()
{
    openRecordOnThisStepNextTime();
    const bool isLongStayOnly = stay->isNew() && isOptionOn("walkin", "room_long");
    for (const int button : {OrdinaryStayButton, GroupButton})
        rbgRsvClass->button(button)->setVisible(!isLongStayOnly);
    rateFields->opened();
    updateFieldLocks();
    // If no field is editable, the button of the block gets the focus, so that the focus stays in this step.
    if (!blockForm->setFocus())
        btnbar->button(pricing.blockIndex())->setFocus(Qt::TabFocusReason);
}

// The user is about to type the arrival. If it can't be edited, focuses the button of the block, so that no other field
// gets the typed date.
bool BlocksStep::focusPreferredInitialField()
{
    if (blockForm->isArrivalEditable())
        blockForm->setFocus();
    else
        btnbar->button(pricing.blockIndex())->setFocus(Qt::TabFocusReason);
    return true; // otherwise, the caller would focus the first field
}

void BlocksStep::updateFieldLocks()
{
    const StayFieldLocks locks(*stay);
    const bool hasAssignedRooms = pricing.hasBlockAssignedRooms();
    const bool isMarketplaceOrder = stay->isTaobaoface(); // its rooms are fixed
    const bool canEditBlocks = !locks.areAllFieldsLocked && !isMarketplaceOrder;
    blockForm->updateFieldLocks();
    addResrvBtn->setEnabled(canEditBlocks && !isNewWithRoomsFromBoard(*stay));
    delResrvBtn->setEnabled(canEditBlocks && !hasAssignedRooms && stay->rsvSrcList.size() > 1);
    rbgRsvClass->setEnabled(!locks.isRateLocked && !hasAssignedRooms);
}

void BlocksStep::getPageValues()
{
    blockForm->writeEditsToBlock();
    rateFields->getPageValues();
}

int BlocksStep::shownGuestOrBlockIndex(const FMasterDto &otherVersion) const
{
    const int shownIndex = pricing.blockIndex();
    const auto shownId = stay->rsvSrcList.value(shownIndex).id;
    const bool isBlockSaved = shownId > 0;
    if (!isBlockSaved) // it has no id by which it could be found
        return shownIndex;
    const auto &otherBlocks = otherVersion.rsvSrcList;
    const auto sameBlock = std::ranges::find(otherBlocks, shownId, &RsvSrc::id);
    return sameBlock == otherBlocks.end() ? shownIndex : int(sameBlock - otherBlocks.begin());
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
    pricing.resetForLoadedStay(stay.loadedRecord(), index); // makes this block the current one
    updateBlockButtonsAndFields();
    rateFields->setPageValues();
}

void BlocksStep::addBlock()
{
    if (!addResrvBtn->isEnabled()) // it may have been disabled since the click, while the last edit was applied
        return;
    if (stay->rsvSrcList.size() >= maxBlocks) {
        TheAlert::show(Language::text("beyong_most_limit")); // "No more blocks can be added."
        return;
    }
    getPageValues(); // the new block is a copy of the current one with its edits
    stay->rsvSrcList.append(copyAsNewBlock(currentBlock()));
    showBlock(int(stay->rsvSrcList.size()) - 1);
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
        updateBlockButtonsAndFields();
        rateFields->setPageValues();
        stay.notifyRecordChanged();
    };
    confirmAndDeleteBlock(stay, index, {contextWhileOpen(), showPreviousBlock});
}

QWidget *BlocksStep::findInputByFieldName(QByteArrayView rejectedField) const
{
    if (auto *input = blockForm->findInputByFieldName(rejectedField))
        return input;
    // The names are those of validateBlock().
    const std::pair<const char *, QWidget *> rateInputs[] = {
        {"ratecodeCategory", rateFields->codeInput("ratecodeCategory")},
        {"company", rateFields->rateCategoryFields.companyInput},
        {"memberNo", rateFields->rateCategoryFields.vipnoInput},
        {"ratecode", rateFields->codeInput("ratecode")},
        {"realRate", rateFields->priceFields.todayprice},
        {"dscReason", rateFields->codeInput("dscReason")}};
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
        const bool isValid = rejectedField.isNull();
        if (isValid)
            continue;
        // The guest step also has a field for the reservation's arrival time. Unless this step is open, the user
        // corrects the time there.
        const bool isReservationTimeRejected =
            rejectedField == "arrTime" && !hasBlockOwnArrivalTime(stay->rsvSrcList[i], *stay);
        const bool isThisStepOpen = openFlag();
        if (isReservationTimeRejected && !isThisStepOpen)
            continue;
        if (i != pricing.blockIndex())
            applyEditsAndShowBlock(i);
        // If the user can't enter a price, they have to select another rate code.
        if (rejectedField == "realRate" && !rateFields->priceFields.todayprice->editable())
            return rejectField(rateFields->codeInput("ratecode"), "house_price_no_define");
        return rejectField(findInputByFieldName(rejectedField), error.text);
    }
    return true;
}

bool BlocksStep::isAwaitingReply() const { return pricing.isWaitingForRatecode(); }

bool BlocksStep::validate()
{
    if (!validateBlocks())
        return false;
    const bool isRateFixed = pricing.hasBlockAssignedRooms(); // rooms with a guest or a number keep their rate
    return isRateFixed || validateForms({rateFields->rateFieldTable});
}

void BlocksStep::runSaveChecks(const Callback<> &allowed)
{
    const int shownIndex = pricing.blockIndex();
    const auto checkOtherBlocks = [this, shownIndex, allowed] { checkPricesFromBlockOnwards(0, shownIndex, allowed); };
    blockForm->confirmUpgradeAndValidatePrice({this, checkOtherBlocks});
}

void BlocksStep::checkPricesFromBlockOnwards(int index, int checkedIndex, const Callback<> &allowed)
{
    if (index == checkedIndex) // runSaveChecks() has checked this block first
        ++index;
    const bool hasUncheckedBlock = index < stay->rsvSrcList.size();
    if (hasUncheckedBlock) {
        showBlock(index); // so that the user sees errors at its fields
        const auto checkNextBlock = [=, this] { checkPricesFromBlockOnwards(index + 1, checkedIndex, allowed); };
        blockForm->confirmUpgradeAndValidatePrice({this, checkNextBlock});
        return;
    }
    if (pricing.blockIndex() != checkedIndex)
        showBlock(checkedIndex);
    if (validateBlocks()) // again, because replies may have changed the prices meanwhile
        allowed();
}
