#include "screens/reservation/block_fields.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/pricing.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "screens/stay/fields/room_fields.h"
#include "screens/stay/record/rmno_change_upgrade_view.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

namespace {

// Removes a block, which is a number of rooms with the same type, dates and price, from the shown reservation.
// `current` is the server's version, which doesn't contain the block any more.
void removeDeletedBlock(ShownStay &stay, Num id, const FMasterDto &current)
{
    const auto loadedBase = stay.loadedRecord().masterBase; // a copy, because the next call also changes this record
    stay.applyServerChange([&](FMasterDto &reservation) {
        reservation.rsvSrcList.removeIf([id](const RsvSrc &block) { return block.id == id; });
        auto &base = reservation.masterBase;
        base.rmnum = reservationRoomCount(reservation);
        // Dates that the user hasn't edited take the server's current value.
        for (const auto dateField : {&MasterBase::arr, &MasterBase::dep, &MasterBase::cutoffDate}) {
            const bool isUnedited = base.*dateField == loadedBase.*dateField;
            if (isUnedited)
                base.*dateField = current.masterBase.*dateField;
        }
    });
}

// Called when the deletion of a block has failed. If only the reply was lost, the server has deleted the block
// nevertheless.
void removeBlockIfServerHasDeletedIt(Num reservation, Num id, const Callback<FMasterDto> &removeBlock,
                                     const Fault &deletionFault)
{
    const auto showDeletionFault = [deletionFault] { MivoUtil::showFaultMessage(deletionFault); };
    const auto checkBlocks = [=](const std::optional<FMasterDto> &current) {
        const auto isSameBlock = [id](const RsvSrc &block) { return block.id == id; };
        const bool isDeleted = current && std::ranges::none_of(current->rsvSrcList, isSameBlock);
        if (isDeleted)
            removeBlock(*current);
        else
            showDeletionFault();
    };
    const auto handleLoadFault = [showDeletionFault](const Fault &) { showDeletionFault(); };
    StayDesk::load(reservation, {removeBlock.owner(), checkBlocks}, {removeBlock.owner(), handleLoadFault});
}

void deleteStoredBlock(ShownStay &stay, Num reservation, Num id, const Callback<> &deleted)
{
    const auto removeFromForm = [&stay, id, deleted](const FMasterDto &current) {
        removeDeletedBlock(stay, id, current);
        deleted();
    };
    const Callback<FMasterDto> removeBlock{&stay, removeFromForm};
    const auto checkWhetherDeleted = [reservation, id, removeBlock](const Fault &fault) {
        removeBlockIfServerHasDeletedIt(reservation, id, removeBlock, fault);
    };
    FMasterFacadeService::deleteRsvSrc(id, removeBlock, {&stay, checkWhetherDeleted});
}

} // namespace

BlockFields::BlockFields(QObject *owner, ShownStay &stay, Pricing &pricing, const QList<FormField> &additionalFields)
    : QObject(owner)
    , stay(stay)
    , pricing(pricing)
    , arrDF(new DateTimeField)                  // arrival
    , leaveDate(new DateTimeField)              // departure
    , livedayNum(new CusNumericStepper(0, 999)) // nights; showBlock() sets the limits for both numbers
    , rmnumNs(new CusNumericStepper(0, 999))    // rooms
{
    createRoomTypeInputs();
    createFieldTable(additionalFields);
    connectFields();
}

void BlockFields::createRoomTypeInputs()
{
    const auto source = [this](const SuggestedRecordsCallback &answer) { fetchRoomTypes(answer); };
    rmtypeInput = new SuggestDataInput(ResrvSuggestRoomTypeForSimple, source);
    upRmtypeInput = new SuggestDataInput(ResrvSuggestRoomTypeForSimple, source);
    // The field keeps the focus until the entered type is found. Otherwise, a save could reserve the previous type.
    rmtypeInput->holdsFocusUntilLoaded = true;
    upRmtypeInput->setEditable(false);
    connect(rmtypeInput, &SuggestDataInput::codeRejected, this,
            [this](const QString &code) { showRoomTypeFullHint(rmtypeInput, code); });
}

void BlockFields::fetchRoomTypes(const SuggestedRecordsCallback &answer)
{
    RateQueryDto query;
    query.arr = currentPeriod().arr;
    query.dateDayCount = currentPeriod().nights();
    query.roomCount = 0; // lists all types, regardless of how many rooms are needed
    const auto showTypes = [this, answer](const QVariantList &types) {
        answer(types);
        showNameOfUnlistedRoomType();
    };
    FRoomFacadeService::rateQuery(query, {this, showTypes});
}

void BlockFields::createFieldTable(const QList<FormField> &additionalFields)
{
    auto *cancelUpgradeButton = createPushButton("cancelLabel", this, [this] {
        TheAlert::confirm(Language::text("master_upgrade_cancel"), {this, &BlockFields::cancelUpgrade});
    });
    setStyleClass(cancelUpgradeButton, "link");

    const auto isUpgrade = [this] { return !currentBlock().upRmtype.isEmpty(); };
    // updateFieldLocks() decides which of the lock reasons apply. Fields without a name aren't in the block's record.
    const QList<FormField> blockFormFields{
        {"rsvArrDate",
         "arriving_colon",
         arrDF,
         {.possibleLockReasons = {"arrival", "roomsAssigned", "marketplace"},
          .onEdited = [this] { handleArrivalEdited(); }}},
        {"", "inlive_days_colon", livedayNum, {.possibleLockReasons = {"departure", "roomsAssigned"}}},
        {"rsvDepDate",
         "leaving_colon",
         leaveDate,
         {.possibleLockReasons = {"departure"}, .onEdited = [this] { handleDepartureEdited(); }}},
        {"upRmtype",
         "house_uptype_colon" /* "Charged as:" */,
         upRmtypeInput,
         {.takesWholeRow = true, .isShown = isUpgrade}},
        {"", "", cancelUpgradeButton, {.isShown = isUpgrade, .isBesidePreviousField = true}},
        {"rmtype",
         "room_type_colon",
         rmtypeInput,
         {.possibleLockReasons = {"all", "roomsAssigned", "board"}, .onEdited = [this] { handleRoomTypeEdited(); }}},
        {"", "resrv_rooms_colon", rmnumNs, {.possibleLockReasons = {"all", "marketplace", "board"}}}};
    fieldTable = new FieldTable(this, blockFormFields + additionalFields);
}

void BlockFields::connectFields()
{
    connect(livedayNum, &QSpinBox::valueChanged, this, &BlockFields::selectNights);
    // The user may type the nights or the departure that the field already shows. Its value then doesn't change, but
    // the user has chosen it, so it has to stay the same when the arrival changes.
    auto *nightsText = livedayNum->findChild<QLineEdit *>(),
         *departureDateText = leaveDate->ddf->findChild<QLineEdit *>();
    connect(nightsText, &QLineEdit::textEdited, this, [this](const QString &nights) {
        keepLengthIfArrivalChanges({.nights = livedayNum->valueFromText(nights)});
    });
    connect(departureDateText, &QLineEdit::textEdited, this,
            [this] { keepLengthIfArrivalChanges({.originalDeparture = currentPeriod().dep.date()}); });
    connect(rmnumNs, &QSpinBox::valueChanged, this, &BlockFields::applyEditsAndFetchPrice);
    connect(&pricing, &Pricing::stayDatesAdjustedToRate, this, [this] { showDates(currentPeriod()); });
}

void BlockFields::keepLengthIfArrivalChanges(const SelectedStayLength &length) { currentBlock().length = length; }

void BlockFields::selectNights(int nights)
{
    keepLengthIfArrivalChanges({.nights = nights});
    auto days = currentPeriod();
    days.setNights(nights, usualDepartureTime());
    showDates(days);
    applyEditsAndFetchPrice();
}

void BlockFields::cancelUpgrade()
{
    auto &block = currentBlock();
    block.rmtype = block.upRmtype; // `upRmtype` is the room type that the guest pays for
    block.upRmtype = "";
    showBlock();
    applyEditsAndFetchPrice();
}

// Between midnight and the night audit, which ends the business day, a new block begins with the next night by default.
// If the user then corrects the arrival to the current night, the departure has to move, too: otherwise, the block
// would get an additional night. A length or departure that the user has selected isn't replaced.
void BlockFields::keepLengthOfBlockEnteredAtNight()
{
    const auto days = currentPeriod();
    const auto &defaultDeparture = stay.loadedRecord().masterBase.dep;
    const bool isNightAuditPending = DateUtils::bizDate.value().date() < DateUtils::serverTime().date();
    const bool hasUserSelectedLength = currentBlock().length != SelectedStayLength();
    const bool hasDefaultLength = days.dep == defaultDeparture && !hasUserSelectedLength;
    if (isNightAuditPending && currentBlock().isNew() && hasDefaultLength)
        currentBlock().length.nights = days.nights();
}

void BlockFields::showBlock()
{
    keepLengthOfBlockEnteredAtNight();
    const auto days = currentPeriod();
    const int roomsWithGuestOrNumber = countBlockRoomsWithGuestOrNumber(*stay, currentBlock());
    const int roomsWithoutGuestAndNumber = currentBlock().rmnum;
    const int roomCount = roomsWithGuestOrNumber + roomsWithoutGuestAndNumber;
    // Rooms that have a guest or a number can't be removed with this field.
    const int minRoomCount = currentBlock().isNew() ? 1 : roomsWithGuestOrNumber;
    const QSignalBlocker roomCountBlocker(rmnumNs), nightsBlocker(livedayNum);
    livedayNum->setValue(days.nights());
    // Extends the limits, so that they include the number of rooms that is stored for the block.
    rmnumNs->setMaximum(qMax(maxRoomsPerBlock(), roomCount));
    rmnumNs->setMinimum(qMin(minRoomCount, roomCount));
    rmnumNs->setValue(roomCount);
    fieldTable->show(currentBlock());
    showDates(days);
    showNameOfUnlistedRoomType();
    updateFieldLocks();
}

void BlockFields::writeEditsToBlock()
{
    auto &editedBlock = currentBlock();
    fieldTable->writeEditsTo(editedBlock);
    updateDuplicateDateFields(editedBlock); // the server needs each date in two fields
    // `rmnum` doesn't count the rooms that already have a guest or a number.
    editedBlock.rmnum = rmnumNs->value() - countBlockRoomsWithGuestOrNumber(*stay, editedBlock);
}

void BlockFields::updateFieldLocks()
{
    const StayFieldLocks locks(*stay);
    const bool hasAssignedRooms = pricing.hasBlockAssignedRooms();
    const bool isMarketplaceOrder = stay->isTaobaoface(); // its rooms are fixed
    fieldTable->lock("all", locks.areAllFieldsLocked);
    fieldTable->lock("arrival", locks.isArrivalLocked);
    fieldTable->lock("departure", locks.isDepartureLocked);
    fieldTable->lock("roomsAssigned", hasAssignedRooms);
    fieldTable->lock("marketplace", isMarketplaceOrder);
    fieldTable->lock("board", isNewWithRoomsFromBoard(*stay));
    auto *departureDate = leaveDate->ddf;
    auto *departureTime = leaveDate->tf;
    setLocked(departureDate, "roomsAssigned", hasAssignedRooms); // the time can still be changed
    departureTime->setEnabled(!locks.isDepartureTimeLocked);
}

bool BlockFields::isArrivalEditable() const { return !isLocked(arrDF); }

bool BlockFields::setFocus()
{
    if (isArrivalEditable())
        arrDF->ddf->setFocus(Qt::TabFocusReason);
    else if (!isLocked(rmnumNs))
        rmnumNs->setFocus(Qt::TabFocusReason);
    else
        return false;
    selectWholeText(QApplication::focusWidget()); // setFocus() doesn't do this if the field already has the focus
    return true;
}

QWidget *BlockFields::findInputByFieldName(QByteArrayView rejectedField) const
{
    // The names are those of validateBlock(), not those in the record.
    const std::pair<const char *, QWidget *> inputs[] = {{"arrDate", arrDF->ddf},     {"arrTime", arrDF->tf},
                                                         {"depDate", leaveDate->ddf}, {"nights", livedayNum},
                                                         {"rmtype", rmtypeInput},     {"rmnum", rmnumNs}};
    for (const auto &[field, input] : inputs)
        if (rejectedField == field)
            return input;
    return nullptr;
}

void BlockFields::applyEditsAndFetchPrice()
{
    writeEditsToBlock();
    updateReservationFromBlocks(*stay);
    pricing.handleEditedRateFields();
    stay.notifyRecordChanged();
}

void BlockFields::handleArrivalEdited()
{
    auto days = currentPeriod();
    const auto arrival = arrDF->selectedDate();
    const auto startOfBusinessDate = DateUtils::bizDate.value();
    if (arrival < startOfBusinessDate) {
        rejectField(arrDF->ddf, "inlive_datetime_not_g_now_datetime"); // "... is before the business date."
        return;
    }
    const auto tooFarError = arrivalTooFarError(arrival.date()); // such a date is a typing error
    if (!tooFarError.isEmpty()) {
        rejectField(arrDF->ddf, tooFarError);
        return;
    }
    if (arrival.date() != days.arr.date())
        currentBlock().length.setArrivalAndKeepLength(days, arrival, startOfBusinessDate, usualDepartureTime());
    // The time of an only block is also the time of the reservation, which another step shows.
    const bool isOnlyBlock = stay->rsvSrcList.size() == 1;
    if (isOnlyBlock && !hasBlockOwnArrivalTime(currentBlock(), *stay))
        setReservationArrivalTime(*stay, arrival.time());
    days.arr = arrival; // also if only its time has changed
    showDates(days);
    applyEditsAndFetchPrice();
}

void BlockFields::handleDepartureEdited()
{
    StayPeriod days{arrDF->selectedDate(), leaveDate->selectedDate()};
    const auto previousDays = currentPeriod();
    if (days.dep.date() != previousDays.dep.date())
        keepLengthIfArrivalChanges({.originalDeparture = days.dep.date()});
    // A stay without a night ends at 23:59 by default. That isn't the time at which the guest leaves on a later day.
    const bool isFirstNightAdded = previousDays.nights() == 0 && days.nights() > 0;
    if (isFirstNightAdded)
        days.replacePlaceholderDepartureTime(usualDepartureTime());
    const auto lengthError = tooManyNightsError(days, maxNights(currentBlock(), stay.loadedRecord()));
    if (!lengthError.isEmpty()) {
        rejectField(leaveDate->ddf, lengthError);
        return;
    }
    showDates(days);
    // Only marks the field. The departure is still written to the block, and validateBlock() checks it before a save: a
    // block without a night is only valid for a day use, or if it was saved like this before.
    const bool hasNoNight = days.dep.date() <= days.arr.date();
    if (hasNoNight)
        rejectField(leaveDate->ddf, "outhotel_no_lg_inlivetime");
    applyEditsAndFetchPrice();
}

RsvSrc &BlockFields::currentBlock() { return stay->rsvSrcList[pricing.blockIndex()]; }

StayPeriod BlockFields::currentPeriod() const { return pricing.pricedFields().stayPeriod(); }

QTime BlockFields::usualDepartureTime() const { return stay.loadedRecord().masterBase.dep.time(); }

// Shows the name of a room type that isn't in the list because it is sold out.
void BlockFields::showNameOfUnlistedRoomType()
{
    const auto &rmtype = currentBlock().rmtype;
    const bool isInList = !rmtypeInput->translate().isEmpty();
    if (!isInList && rmtypeInput->text() == rmtype)
        rmtypeInput->textInput->showDescriptionBesideCode(MivoUtil::translateToLocalLanguage("room_type", rmtype));
}

void BlockFields::showDates(const StayPeriod &period)
{
    const QSignalBlocker nightsBlocker(livedayNum);
    fieldTable->set("rsvArrDate", period.arr);
    fieldTable->set("rsvDepDate", period.dep);
    arrDF->ddf->selectableRange.rangeStart = DateUtils::bizDate.value().date();
    leaveDate->ddf->selectableRange.rangeStart = period.arr.date();
    // The limit always includes the current number.
    livedayNum->setMaximum(qMax(maxNights(currentBlock(), stay.loadedRecord()), period.nights()));
    // If the number is the same, the field isn't touched. Its text may be invalid, and the user has to see that.
    if (livedayNum->value() != period.nights())
        livedayNum->setValue(period.nights());
}

void BlockFields::handleRoomTypeEdited()
{
    const auto previousRmtype = currentBlock().rmtype;
    // For a booking on credit, through a marketplace, the program asks about an upgrade even if the option is off.
    const bool isUpgradeQuestionOn = isOptionOn("walkin", "rmno_upgrade_f") || stay->isOnlineCredit();
    const bool isAlreadyUpgraded = !currentBlock().upRmtype.isEmpty();
    const bool isUpgradePossible =
        isUpgradeQuestionOn && !currentBlock().isNew() && !isAlreadyUpgraded && !previousRmtype.isEmpty();
    if (!isUpgradePossible || previousRmtype == rmtypeInput->text())
        return applyEditsAndFetchPrice();
    rmtypeBeforeEdit = previousRmtype;
    upgradeQuestionState = UpgradeQuestionScheduled;
    // Asks after the current event. The key press that ended the edit may also trigger a save, and this save has to
    // start first, so that it waits for the user's answer.
    QTimer::singleShot(0, this, &BlockFields::askIfUpgradeIsFree);
}

void BlockFields::askIfUpgradeIsFree()
{
    if (upgradeQuestionState != UpgradeQuestionScheduled) // a save has already opened the question
        return;
    upgradeQuestionState = AwaitingUpgradeAnswer;
    const RoomTypeAndNumber before{.rmtype = rmtypeBeforeEdit}, after{.rmtype = rmtypeInput->text()};
    auto *question = new RmnoChangeUpgradeView(before, after, pricing);
    constexpr QWidget *inMiddleOfWindow = nullptr;
    question->open(inMiddleOfWindow, {this, &BlockFields::applyUpgradeAnswer});
    connect(question, &QObject::destroyed, this, &BlockFields::restoreRoomTypeIfUnanswered);
}

void BlockFields::applyUpgradeAnswer(bool isFree)
{
    upgradeQuestionState = UpgradeQuestionNotPending;
    currentBlock().upRmtype = isFree ? rmtypeBeforeEdit : QString(); // the guest still pays for the previous type
    fieldTable->set("upRmtype", currentBlock().upRmtype);
    fieldTable->updateVisibility();
    applyEditsAndFetchPrice();
    const auto waitingSave = std::exchange(upgradeAnsweredCallback, {});
    if (waitingSave)
        confirmUpgradeAndValidatePrice(waitingSave);
}

// Called when the question is closed. If the user hasn't answered it, the block gets its previous room type again.
void BlockFields::restoreRoomTypeIfUnanswered()
{
    const bool wasAnswered = upgradeQuestionState != AwaitingUpgradeAnswer; // applyUpgradeAnswer() changes the state
    upgradeQuestionState = UpgradeQuestionNotPending;
    if (wasAnswered)
        return;
    upgradeAnsweredCallback = {};             // ends a save that has waited for the answer
    currentBlock().rmtype = rmtypeBeforeEdit; // a save may have written the new type to the block
    fieldTable->set("rmtype", rmtypeBeforeEdit);
    applyEditsAndFetchPrice();
    rmtypeInput->setFocus(Qt::TabFocusReason);
}

void BlockFields::confirmUpgradeAndValidatePrice(const Callback<> &allowed)
{
    if (upgradeQuestionState == UpgradeQuestionNotPending) {
        const auto checkRatecode = [this, allowed] { pricing.checkRatecodeIsOffered(allowed); };
        pricing.checkPricePermission({&pricing, checkRatecode});
        return;
    }
    upgradeAnsweredCallback = allowed;
    if (upgradeQuestionState == UpgradeQuestionScheduled)
        askIfUpgradeIsFree();
}

void confirmAndDeleteBlock(ShownStay &stay, int index, const Callback<> &deleted)
{
    const auto &block = stay->rsvSrcList[index];
    if (block.isNew()) {
        stay->rsvSrcList.removeAt(index);
        return deleted();
    }
    // These are all rooms of the block: if some have a guest or a number, it can't be deleted.
    const int roomCount = block.rmnum;
    const auto name = // such as "2 × ST, 2026-05-01 – 2026-05-03"
        QStringLiteral("%1 × %2, %3 – %4")
            .arg(roomCount)
            .arg(block.rmtype, DateUtils::formatDate(block.rsvArrDate), DateUtils::formatDate(block.rsvDepDate));
    const auto deleteBlock = [&stay, reservation = stay->masterBase.id, id = block.id, deleted] {
        deleteStoredBlock(stay, reservation, id, deleted);
    };
    const auto question = Language::text("are_yes_delete_res"); // "Delete this block?"
    TheAlert::confirm(TheAlert::formatQuestionWithNames(question, {name}), {&stay, deleteBlock});
}
