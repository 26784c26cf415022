#include "screens/checkin/one_page/reservation_page.h"

#include "base/text/language.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_field_locks.h"
#include "screens/checkin/one_page/rsv_src_item.h"
#include "screens/profiles/company_input.h"
#include "screens/reservation/block_fields.h"
#include "screens/reservation/booker_and_guest_names.h"
#include "screens/stay/fields/rate_category_fields.h"
#include "screens/stay/guests/document_scanner.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/input/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QScrollArea>
#include <QScrollBar>

namespace {

// For fields that can't be edited in an order from an online marketplace. updateFieldLocks() sets these lock reasons.
QList<QByteArray> fixedFieldLockReasons() { return {"marketplace", "all"}; }

FullWidthForm withNarrowGaps(const FullWidthForm &form)
{
    form->measures.paddingTop = 0;
    form->measures.maxHeaderWidth = longCaptionWidth;
    form->measures.horizontalGap = form->measures.verticalGap = 8;
    return form;
}

} // namespace

ReservationPage::ReservationPage(ShownStay &stay, BookerAndGuestNameFields *nameFields)
    : StayScreenStep(stay)
    , bookerAndGuestNameFields(nameFields)
    , guestGroup(new SingleChoiceButtonBar(GuestTypeDefinition::captionsOfSelectableTypes()
                                           << GuestTypeDefinition::forType(GuestTypeDefinition::Group).caption))
    , documentScanner(new DocumentScanner(DocumentScanner::defaultRequestNumber, DocumentScanner::NoPhotos))
    , addRsvSrc(new QPushButton(icon("add"), {})) // adds a block
    , rsvNo(new QLabel)                           // the reservation's number
    , rsvSrcGroup(new QVBoxLayout)                // contains the rows of the blocks
{
    // A block is a number of rooms with the same type, dates and price. A reservation has at least one.
    rsvSrcGroup->addWidget(createBlockRow());
    // All blocks have the same payer, whose fields belong to the first block.
    rateCategoryFields = new RateCategoryFields(stay, blockRows.first()->pricing);
    rateCategoryFields->setParent(this);
    createBookerAndGuestFields();
    createPayerFields();
    createReservationDetailFields();
    // Tab skips these buttons, and moves from field to field.
    for (auto *button : QList<QPushButton *>{addRsvSrc, documentScanner})
        button->setFocusPolicy(Qt::ClickFocus);
    setText(addRsvSrc, "simple_r_addRsvSrc");
    bindShortcut(addRsvSrc, Qt::ALT | Qt::Key_A);
    setStyleClass(rsvNo, "muted");
    createLayout();

    connectDocumentScanner();
    connect(guestGroup, &SingleChoiceButtonBar::changedByUser, this,
            [this](int type) { applySelectedGuestType(GuestTypeDefinition::Type(type)); });
    connect(guestGroup, &SingleChoiceButtonBar::selectionFinished, rateCategoryFields,
            &RateCategoryFields::focusPartnerField);
    connect(addRsvSrc, &QPushButton::clicked, this, [this] {
        FieldTable::finishEdits(this, {contextWhileOpen(), [this] { addBlock(); }});
    });
    connectPayerToOtherBlocks();
    // For example, the holder of a member card becomes the guest.
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        for (auto *table : {bookerAndGuestFields, reservationDetailFields})
            table->showChangesMadeOutsideForm(*this->stay);
        rateCategoryFields->showRecord();
        payerFields->updateVisibility();
    });
}

void ReservationPage::createBookerAndGuestFields()
{
    auto *mobile = makeMobileNumberLineEdit(), *guestMobile = makeMobileNumberLineEdit();
    const auto copyMobileToGuest = [=, this] {
        bookerAndGuestNameFields->prefillGuestFieldFromBooker(mobile, guestMobile);
    };
    bookerAndGuestFields =
        new FieldTable(this, {{"masterBase.rsvMan",
                               "res_p_colon", // "Booker:"
                               bookerAndGuestNameFields->resrvName,
                               {.check = required("simple_r_rsvManNotNull"),
                                .possibleLockReasons = fixedFieldLockReasons(),
                                .onEdited = [this] { bookerAndGuestNameFields->handleBookerNameEdited(); }}},
                              {"masterBase.mobile",
                               "cellphone_colon",
                               mobile,
                               {.possibleLockReasons = fixedFieldLockReasons(), .onEdited = copyMobileToGuest}},
                              {"masterGuest.name",
                               "cms_guest_label",
                               bookerAndGuestNameFields->guestName,
                               {.check = required("simple_r_guestNotNull"),
                                .possibleLockReasons = fixedFieldLockReasons(),
                                .onEdited = [this] { bookerAndGuestNameFields->handleGuestNameChanged(); }}},
                              {"masterGuest.mobile",
                               "cellphone_colon",
                               guestMobile,
                               {.check = BookerAndGuestNameFields::guestMobileNumberError,
                                .possibleLockReasons = fixedFieldLockReasons()}}});
}

void ReservationPage::createPayerFields()
{
    auto payerFormFields = QList<FormField>{{"", "guest_type_colon", guestGroup}} + rateCategoryFields->fields();
    auto &memberNameRules = payerFormFields.last().rules; // fields() ends with the name of the card holder
    memberNameRules.takesWholeRow = false;
    memberNameRules.isBesidePreviousField = true; // beside the card number
    payerFields = new FieldTable(this, payerFormFields);
}

void ReservationPage::createReservationDetailFields()
{
    auto *remark = new TextAreaCanEnter;
    remark->setFixedHeight(2 * remark->fontMetrics().lineSpacing() + Theme::size(24)); // two lines
    constexpr auto allRows = "1=1", activeSalesmen = "b.sta = 'I'";
    reservationDetailFields = new FieldTable(
        this, {{"masterBase.cutoffDate",
                "resrv_hold_until_colon",
                new TimeField,
                {.possibleLockReasons = fixedFieldLockReasons()}},
               {"masterBase.rsvType",
                "res_type_colon",
                new SuggestDataInput(SuggestRsvType, createServerListSource("list_rsvtype_f", allRows)),
                {.possibleLockReasons = {"rate", "all"}}},
               {"masterBase.salesman",
                "salesman_colon",
                new SuggestDataInput(SuggestSalesMan, createServerListSource("list_salesman_f", activeSalesmen)),
                {.possibleLockReasons = {"all"}}},
               {"masterBase.remark", "remark", remark, {.possibleLockReasons = {"all"}, .takesWholeRow = true}}});
}

void ReservationPage::createLayout()
{
    constexpr int guestFieldsPerRow = 4, payerFieldsPerRow = 2, detailFieldsPerRow = 3;
    auto payerForm = withNarrowGaps(payerFields->form(payerFieldsPerRow));
    payerForm->measures.paddingRight.reset(); // with a margin, the fields would use the whole width
    rateCategoryFields->companyInput->setMinimumWidth(Theme::size(240));
    // Only the fields of this row get narrower to make space for the reservation's number.
    Row bookerRow{noMargin, {withNarrowGaps(bookerAndGuestFields->form(guestFieldsPerRow)), 1}, rsvNo, documentScanner};
    for (auto *widget : std::initializer_list<QWidget *>{rsvNo, documentScanner}) {
        widget->setFixedHeight(Theme::size(Theme::ControlHeight));
        bookerRow->setAlignment(widget, Qt::AlignTop);
    }
    Column{noMargin,
           bookerRow,
           payerForm,
           {createBlockRowsArea(), 1},
           withNarrowGaps(reservationDetailFields->form(detailFieldsPerRow))}
        .attachTo(this);
}

QScrollArea *ReservationPage::createBlockRowsArea()
{
    auto *blockRowsWidget = new QWidget;
    auto *blockRowsScrollArea = makeScrollArea(blockRowsWidget);
    // When a row was added, scrolls to its focused field as soon as the layout is updated.
    connect(blockRowsScrollArea->verticalScrollBar(), &QScrollBar::rangeChanged, this, [this, blockRowsScrollArea] {
        auto *focusedField = window()->focusWidget();
        if (blockRowsScrollArea->isAncestorOf(focusedField))
            blockRowsScrollArea->ensureWidgetVisible(focusedField);
    });
    rsvSrcGroup->setContentsMargins(0, 0, 0, 0);
    Column{noMargin, rsvSrcGroup, Row{noMargin, addRsvSrc, stretch}, stretch}.attachTo(blockRowsWidget);
    return blockRowsScrollArea;
}

void ReservationPage::connectDocumentScanner()
{
    connect(documentScanner, &QPushButton::clicked, this, [this] { isScanStartedByUser = true; });
    connect(documentScanner, &DocumentScanner::documentsFound, this, [this](const QList<ScannedGuest> &documents) {
        const bool hasScanFailed = documents.isEmpty();
        if (hasScanFailed)
            isScanStartedByUser = false;
    });
    connect(documentScanner, &DocumentScanner::documentScanned, this, &ReservationPage::handleScannedDocument);
    // Removes the question whether the holder of a scanned document replaces the guest. It was about the previous name.
    connect(&stay, &ShownStay::recordReplaced, this, removeGuestReplacementQuestion);
    connect(bookerAndGuestNameFields->guestName, &QLineEdit::textChanged, this, removeGuestReplacementQuestion);
}

void ReservationPage::handleScannedDocument(const ScannedGuest &document)
{
    auto *guestName = bookerAndGuestNameFields->guestName;
    if (isLocked(guestName))
        return;
    const auto scannedName = document.name.trimmed(), enteredName = guestName->text();
    const auto applyScannedName = [this, scannedName] {
        removeGuestReplacementQuestion();
        // The person with the document counts as both the booker and the guest.
        for (auto *field : {bookerAndGuestNameFields->resrvName, bookerAndGuestNameFields->guestName})
            field->setText(scannedName);
        bookerAndGuestNameFields->handleGuestNameChanged();
    };
    const bool isRequestedByUser = std::exchange(isScanStartedByUser, false);
    const bool isGuestUnnamed = enteredName.isEmpty() || enteredName == StaticConst::NoName; // a placeholder
    if (isRequestedByUser || isGuestUnnamed)
        applyScannedName();
    else if (enteredName != scannedName)
        askToReplaceGuest(document.name, enteredName, {.yes = {contextWhileOpen(), applyScannedName}});
}

void ReservationPage::connectPayerToOtherBlocks()
{
    // The payer's fields change the first block.
    const auto otherBlocks = [this] { return blockRows.mid(1); };
    connect(rateCategoryFields->companyInput, &DropField::changedByUser, this, [this, otherBlocks] {
        for (auto *block : otherBlocks())
            block->pricing.applySelectedCompany(rateCategoryFields->companyInput->selectedCompany());
    });
    connect(&blockRows.first()->pricing, &Pricing::cardBenefitsApplied, this,
            [otherBlocks](const CardBenefits &benefits) {
                for (auto *block : otherBlocks())
                    block->pricing.applyCardBenefits(benefits);
            });
    connect(rateCategoryFields, &RateCategoryFields::ratecodeChosen, this, [otherBlocks](const QString &code) {
        for (auto *block : otherBlocks())
            block->pricing.applySelectedRatecode(code);
    });
}

RsvSrcItem *ReservationPage::createBlockRow()
{
    auto *block = new RsvSrcItem(stay);
    blockRows.append(block);
    connect(&block->pricing, &Pricing::rateFieldsRecalculated, this, &ReservationPage::blockPriceChanged);
    // A row always shows the block with the same index: after a removal, updateBlockRows() deletes the last row.
    connect(block, &RsvSrcItem::blockRemovalRequested, this, [this, index = int(blockRows.size()) - 1] {
        getPageValues(); // writes the fields into the record
        const auto updateAfterRemoval = [this, index] {
            updateReservationFromBlocks(*stay);
            updateBlockRows(index);
            addRsvSrc->setFocus(); // the focus may have been in the deleted row
            stay.notifyRecordChanged();
        };
        confirmAndDeleteBlock(stay, index, {contextWhileOpen(), updateAfterRemoval});
    });
    return block;
}

void ReservationPage::updateBlockRows(int from)
{
    while (blockRows.size() < stay->rsvSrcList.size())
        rsvSrcGroup->addWidget(createBlockRow());
    // Deletes surplus rows, so that pending replies can't reach them.
    while (blockRows.size() > stay->rsvSrcList.size()) {
        blockRows.last()->hide();
        blockRows.takeLast()->deleteLater();
    }
    for (int i = from; i < blockRows.size(); ++i)
        blockRows[i]->showBlock(i, *blockRows.first());
    setTabOrderByLayout(this);
}

void ReservationPage::addBlock()
{
    if (stay->rsvSrcList.size() >= maxBlocks) {
        TheAlert::show(Language::text("beyong_most_limit")); // "No more blocks can be added."
        return;
    }
    getPageValues();
    const auto &lastBlock = stay->rsvSrcList.last();
    auto newBlock = copyAsNewBlock(lastBlock);
    newBlock.packages = lastBlock.packages; // extras such as breakfast, which copyAsNewBlock() has cleared
    stay->rsvSrcList.append(newBlock);
    updateReservationFromBlocks(*stay);
    updateBlockRows(int(stay->rsvSrcList.size()) - 1);
    stay.notifyRecordChanged();
    blockRows.last()->focusRoomTypeField();
}

void ReservationPage::applySelectedGuestType(GuestTypeDefinition::Type type)
{
    auto &rsvClass = stay->masterBase.rsvClass;
    const auto previousClass = rsvClass;
    rsvClass = type == GuestTypeDefinition::Group ? StayClass::GROUP : StayClass::ORDINARY;
    for (auto *block : std::as_const(blockRows)) {
        // Clears the rate code, because groups and individuals have different ones.
        if (previousClass != rsvClass)
            block->pricing.applySelectedRatecode({});
        block->pricing.applySelectedGuestType(type);
    }
    updatePayerFields();
}

void ReservationPage::updatePayerFields()
{
    guestGroup->setSelectedIndex(blockRows.first()->pricing.guestType()->type);
    rateCategoryFields->showRecord();
    payerFields->updateVisibility();
}

void ReservationPage::setPageValues()
{
    for (auto *table : {bookerAndGuestFields, reservationDetailFields})
        table->show(*stay);
    const auto &base = stay->masterBase;
    const auto &hotelNumber = base.rsvNo, &bookingCentreNumber = base.crsNo;
    rsvNo->setText(bookingCentreNumber.isEmpty() ? hotelNumber : bookingCentreNumber);
    updateBlockRows();
    rateCategoryFields->setPageValues();
    updatePayerFields();
    updateFieldLocks();
}

void ReservationPage::updateFieldLocks()
{
    const StayFieldLocks locks(*stay);
    const bool isMarketplaceOrder = stay->isTaobaoface();
    for (auto *table : {bookerAndGuestFields, payerFields, reservationDetailFields}) {
        table->lock("all", locks.areAllFieldsLocked);
        table->lock("rate", locks.isRateLocked);
        table->lock("marketplace", isMarketplaceOrder);
    }
    guestGroup->setEnabled(!locks.isRateLocked);
    // If the user has already selected the rooms on the room board, no block can be added.
    addRsvSrc->setEnabled(!locks.areAllFieldsLocked && !isMarketplaceOrder && !isNewWithRoomsFromBoard(*stay));
}

void ReservationPage::opened()
{
    openRecordOnThisStepNextTime();
    isScanStartedByUser = false;
    documentScanner->connectScanner(contextWhileOpen());
    connect(contextWhileOpen(), &QObject::destroyed, this, removeGuestReplacementQuestion); // when the page is closed
    blockRows.first()->pricing.fetchCardHolderAndBenefits(); // of the reservation's member card, if it has one
    bookerAndGuestNameFields->resrvName->setFocus(Qt::TabFocusReason);
    bookerAndGuestNameFields->resrvName->selectAll();
}

void ReservationPage::getPageValues()
{
    for (auto *table : {bookerAndGuestFields, reservationDetailFields})
        table->writeEditsTo(*stay);
    rateCategoryFields->getPageValues();
    for (auto *block : std::as_const(blockRows))
        block->getPageValue();
    updateArrivalAndHoldDeadline();
}

// Sets the dates that the user can't enter for the whole reservation: its arrival, and the day until which the rooms
// are held.
void ReservationPage::updateArrivalAndHoldDeadline()
{
    const auto &before = stay.loadedRecord().masterBase;
    auto &base = stay->masterBase;
    // Takes the reservation's arrival from its blocks, because only they have a field for it.
    const auto arrival = periodOfAllBlocks(*stay).arr, loadedArrival = periodOfAllBlocks(stay.loadedRecord()).arr;
    if (stay->isNew() || arrival != loadedArrival)
        base.arr = arrival;
    // The user enters only the time until which the rooms are held, without a date. It is meant for the day of arrival
    // or the night after it.
    auto &heldUntil = base.cutoffDate;
    const bool isHoldEdited = heldUntil != before.cutoffDate;
    const bool endsBeforeNewArrival = base.arr != before.arr && heldUntil < base.arr;
    const bool needsNewDate = isHoldEdited || endsBeforeNewArrival;
    if (heldUntil.isValid() && needsNewDate)
        heldUntil = roomHoldDeadline(base.arr, heldUntil.time());
}

bool ReservationPage::validate()
{
    const auto &base = stay->masterBase;
    const bool isHeldUntilArrival = base.cutoffDate.isValid() && base.arr <= base.cutoffDate;
    if (!validateForms({payerFields, bookerAndGuestFields, reservationDetailFields}))
        return false;
    auto *heldUntilField = reservationDetailFields->control("masterBase.cutoffDate");
    const bool isMarketplaceOrder = stay->isTaobaoface(); // its fields can't be edited
    constexpr auto holdTooShortError = "arrKeepError";    // "The arrival time is after the hold-until time."
    if (!isMarketplaceOrder && !validateFields({{heldUntilField, isHeldUntilArrival, holdTooShortError}}))
        return false;
    return std::ranges::all_of(
        blockRows, [](RsvSrcItem *block) { return block->validate() && validateForms(block->formsToValidate()); });
}

void ReservationPage::runSaveChecks(const Callback<> &allowed) { checkPricesFromBlockOnwards(0, allowed); }

void ReservationPage::checkPricesFromBlockOnwards(int index, const Callback<> &allowed)
{
    if (index < blockRows.size())
        blockRows[index]->confirmUpgradeAndValidatePrice(
            {this, [this, index, allowed] { checkPricesFromBlockOnwards(index + 1, allowed); }});
    else if (validate()) // again, because replies may have changed the prices meanwhile
        allowed();
}
