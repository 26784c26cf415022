#include "screens/checkin/quick/master_check_in_by_police.h"

#include "app/open_stay.h"
#include "app/rights.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/string_utils.h"
#include "device/commands.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/folio/folio_service.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/guest/name_split.h"
#include "hotel/member/member_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "remote/with_timeout.h"
#include "screens/cashier/payments/payment_form.h"
#include "screens/stay/fields/rate_fields.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/duplicate_id_no_panel.h"
#include "screens/stay/saving/stay_merge.h"
#include "screens/stay/saving/stay_save.h"
#include "screens/stay/saving/unanswered_check_ins.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QCheckBox>

namespace {

constexpr CodeListDefinition reservedRoomListDefinition{
    .key = "id",
    .descript = "name",
    .searchedFields = {"name", "rmno"},
    .columns = {{{"name", "name", 150}, {"rmno", "room_no", 70}, {"arr", "arr_date", 130}, {"dep", "dep_date", 130}}},
    .inputHidesCode = true};

// All fields are aligned in three columns, which are as wide as the list. Hidden fields don't move the others.
constexpr double fieldGap = 6, captionWidth = 104, fieldWidth = 206,
                 listWidth = 3 * (captionWidth + fieldWidth) + 5 * fieldGap;
constexpr FormLayout::Measures checkInFormMeasures{.paddingLeft = 0,
                                                   .paddingTop = 0,
                                                   .horizontalGap = fieldGap,
                                                   .verticalGap = 8,
                                                   .headerWidth = captionWidth,
                                                   .bodyWidth = fieldWidth};

QCheckBox *makeCheckBox(const char *text)
{
    auto *checkBox = new QCheckBox;
    setText(checkBox, text);
    return checkBox;
}

// Calls `done` with the mobile number from the guest's profile, or with an empty text if there is none or the server
// doesn't reply in time.
void fetchMobileFromProfile(const MasterGuest &guest, const Callback<QString> &done)
{
    if (guest.idNo.isEmpty())
        return done({});
    constexpr int timeoutMilliseconds = 4000;
    const auto doneOrTimeout = callbackWithDefaultOnTimeout(timeoutMilliseconds, done);
    const auto returnMobile = [=](const QVariantMap &reply) {
        const auto profile = GuestMatching::guestFromSource(GuestDataSource::Profile, reply["gstDto"]);
        // The ID number may have been saved in another person's profile by mistake.
        doneOrTimeout(GuestMatching::isSameGuest(guest, profile) ? profile.mobile : QString());
    };
    GuestInfoFacadeService::findGuestProfileByIdNo(guest.idNo, {done.owner(), returnMobile},
                                                   {done.owner(), [=](const Fault &) { doneOrTimeout({}); }});
}

// Adds data that the police system doesn't have: the guests' mobile numbers, and their names in Latin letters, because
// the server may have stored the guests under these.
void addMissingGuestData(const FMasterDto &enteredStay, const Callback<FMasterDto> &dataAdded)
{
    const auto stay = std::make_shared<FMasterDto>(enteredStay); // exists until the last callback has run
    QList<MasterGuest *> guests{&stay->masterGuest};
    for (auto &sharer : stay->masterLiveList)
        guests << &sharer.masterGuest;
    constexpr int requestsPerGuest = 2;
    const auto pendingReplies = std::make_shared<qsizetype>(requestsPerGuest * guests.size());
    const auto finishAfterLastReply = [=] {
        --*pendingReplies;
        if (*pendingReplies == 0)
            dataAdded(*stay);
    };
    for (auto *guest : std::as_const(guests)) {
        const auto addLatinName = [=](const QString &latin) {
            guest->name2 = latin;
            finishAfterLastReply();
        };
        const auto addMobile = [=](const QString &mobile) {
            if (guest->mobile.isEmpty())
                guest->mobile = mobile;
            finishAfterLastReply();
        };
        NameSplitUtil::fetchLatinName(guest->name, {dataAdded.owner(), addLatinName});
        fetchMobileFromProfile(*guest, {dataAdded.owner(), addMobile});
    }
}

// After a check-in with a reservation, the stay still has the booker's data. Replaces it by the guest's data. If that
// fails and the user doesn't try again, `saved` is called nevertheless, because the guest is already checked in.
void replaceBookerDataOrOfferRetry(const FMasterDto &checkedInStay, const FMasterDto &enteredStay,
                                   const QString &booker, const Callback<FMasterDto> &saved)
{
    auto *login = UserManager::sessionContext();
    // If the user gives up, the stay keeps the booker's data. It is then marked as reported, so that the booker isn't
    // reported to the police.
    const auto retryOrGiveUp = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            replaceBookerDataOrOfferRetry(checkedInStay, enteredStay, booker, saved);
        else
            saved(RegisteredGuests::markReportedToPolice(checkedInStay));
    };
    const auto offerRetry = [=](const Fault &fault) {
        auto text =
            Language::text("police_guest_not_saved", checkedInStay.masterBase.rmno, enteredStay.masterGuest.name);
        if (fault.kind == Fault::Business) // the server has given a reason
            text += u'\n' + faultText(fault);
        TheAlert::ask(text, TheAlert::YES | TheAlert::CANCEL, {login, retryOrGiveUp},
                      {.defaultButtonFlag = TheAlert::YES,
                       .cancelLabel = Language::text("close_label"),
                       .yesLabel = Language::text("try_again")});
    };
    RegisteredGuests::saveGuestData(checkedInStay, enteredStay, booker, saved, {login, offerRetry});
}

// Checks the guest into a room that `booker` has reserved. `stay` contains the guest's data.
void checkInToBookedRoom(const FMasterDto &stay, const ResrvListDto &room, const QString &booker,
                         const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    const auto saveGuest = [stay, booker](const FMasterDto &checkedIn, const Callback<FMasterDto> &guestSaved) {
        replaceBookerDataOrOfferRetry(checkedIn, stay, booker, guestSaved);
    };
    StayDesk::checkInToRoomBookedByOther(stay, room, booker, saveGuest, saved, failed);
}

QString memberMark(const QVariant &guest)
{
    return value(guest, "cardNo").toString().isEmpty() ? QString() : QStringLiteral("VIP");
}

QVariant checkInStatusOrRemark(const QVariant &guest)
{
    return value(guest, "isDone") == "T" ? Language::text("police_done") : value(guest, "remark");
}

// Puts the rooms first whose booker may be the guest.
QVariantList withRoomsOfGuestFirst(QVariantList reservedRooms, const MasterGuest &guest)
{
    std::stable_partition(reservedRooms.begin(), reservedRooms.end(), [&](const QVariant &room) {
        MasterGuest booker;
        booker.name = value(room, "name").toString();
        return GuestMatching::isPartialNameOf(booker, guest);
    });
    return reservedRooms;
}

} // namespace

MasterCheckInByPolice::MasterCheckInByPolice(const QString &orgPage, const QString &rmno)
    : AbstractWnd("police_check_in")
    , orgPage(orgPage)
    , rmno(rmno)
    , pricing([this]() -> FMasterDto & { return *stay; }, Pricing::SelectRatecode)
    , filterRmno(new QLineEdit)
    , is_done(makeCheckBox("police_done")) // lists the guests who are already checked in
    , dur(makeCheckBox("police_by_hour"))  // books a day use, which is sold by the hour
    , guestGrid(new Grid({{"rmno", "room_no", 90},
                          {"name", "name", 150},
                          {"idNo", "id_card_no", 180},
                          {"rmtype", "room_type", 100},
                          {.title = "mem_gridColumn" /* "Member" */, .width = 80, .text = memberMark},
                          {.title = "remark", .width = 240, .text = checkInStatusOrRemark}}))
    , rateFields(new RateFields(this, stay, pricing, "recept!chgrate")) // the permission to change prices
    , depositForm(new PaymentForm(checkInFormMeasures, PaymentForm::SingleLine))
    , daysCaption(new ElidedLabel)
    , listStatusLabel(new ElidedLabel)
    , detailStep(new QWidget) // contains the form for the selected guest
    , liveG(new QWidget)      // contains the check boxes for the companions
    , rateFieldsContainer(new QWidget)
    , okBtn(new QPushButton)
    , cancel(createPushButton("cancelLabel", this, [this] { handleCloseRequest(); }))
{
    createGuestFields();
    createDetailsLayout();
    setPlaceholder(filterRmno, "room_no");
    filterRmno->setFixedWidth(Theme::size(120));
    guestGrid->setFixedSize(Theme::size(listWidth), Theme::size(174)); // the height of five rows
    setStyleClass(okBtn, "primary");
    setDefaultButton(okBtn);
    setStyleClass(listStatusLabel, "muted");
    Column{Row{noMargin, filterRmno, is_done, {listStatusLabel, 1}}, guestGrid, detailStep,
           Row{noMargin, stretch, okBtn, cancel}}
        .attachTo(content());

    connectGuestList();
    connectGuestFields();
    trackEdits();
    connect(&stay, &ShownStay::recordReplaced, this, [this] {
        pricing.resetForLoadedStay(stay.loadedRecord());
        guestFields->show(*stay);
        rateFields->setPageValues();
    });
    connectPricing();
    connect(okBtn, &QPushButton::clicked, this, [this] {
        FieldTable::finishEdits(this, {this, [this] { validateAndCheckIn(); }});
    });
}

void MasterCheckInByPolice::connectGuestList()
{
    // The room filter shows all guests who are registered for the room. It can't be combined with the filter for
    // finished check-ins.
    connect(filterRmno, &QLineEdit::textEdited, this, [this] {
        is_done->setChecked(false);
        showGuestList();
    });
    connect(is_done, &QCheckBox::clicked, this, [this] {
        filterRmno->clear();
        showGuestList();
    });
    connect(guestGrid, &Grid::rowSelectionChanged, this,
            &MasterCheckInByPolice::saveOrDiscardEditsThenShowSelectedGuest);
    // Enter or a double click continues with the deposit.
    connect(guestGrid, &Grid::rowActivated, this, [this] {
        if (depositForm->isEnabled())
            depositForm->focusAmountOrPhoneCode();
        else
            okBtn->setFocus();
    });
}

void MasterCheckInByPolice::connectGuestFields()
{
    connect(dur, &QCheckBox::clicked, this, [this](bool byHour) {
        setBookedByHour(byHour);
        updateEnabledFields();
        rateFields->codeInput("ratecode")->setFocus(Qt::TabFocusReason);
    });
    connect(listResrv, &DropField::changedByUser, this, &MasterCheckInByPolice::applySelectedReservation);
    connect(guestFields, &FieldTable::edited, this, &MasterCheckInByPolice::handleFieldEdited);
    connect(rateFields, &RateFields::cardHolderConfirmedAsGuest, this, [this](const QVariant &card) {
        guestFields->writeEditsTo(*stay);
        applyMemberCardIfSameGuest(value(card, "card_no").toString());
    });
}

void MasterCheckInByPolice::trackEdits()
{
    const auto markEdited = [this] { isEdited = true; };
    for (auto *fields : {guestFields, rateFields->rateFieldTable})
        connect(fields, &FieldTable::edited, this, markEdited);
    connect(dur, &QCheckBox::clicked, this, markEdited);
    connect(listResrv, &DropField::changedByUser, this, markEdited);
    new UnsavedChanges(detailStep, {.isModified = [this] { return isEdited || depositForm->amount() != Money(0); },
                                    .discard = [this] { showGuest(shownGuest); }});
}

void MasterCheckInByPolice::connectPricing()
{
    connect(&pricing, &Pricing::stayDatesAdjustedToRate, this, &MasterCheckInByPolice::applyChangedDates);
    connect(&pricing, &Pricing::stayHoursIncreasedToMinimum, this, [this](double minimumHours) {
        auto &base = stay->masterBase;
        base.dep = std::max(base.dep, base.arr.addSecs(qRound64(minimumHours * 3600)));
        applyChangedDates();
    });
}

// Lists the rooms of the guest's type that are reserved for today.
void MasterCheckInByPolice::fetchReservedRooms(const SuggestedRecordsCallback &answer)
{
    const auto today = DateUtils::serverTime().date();
    const QString allRooms("1=1"); // if no guest is selected
    const QString condition =
        shownGuest ? bindSqlValues(u"rs.rmtype = ? AND rs.arr_date >= ? AND rs.arr_date < ?",
                                   {shownGuest->rmtype, today.startOfDay(), today.addDays(1).startOfDay()})
                   : allRooms;
    const auto showRooms = [answer, enteredStay = *stay](const QVariantList &rooms) {
        const auto showSortedRooms = [answer, rooms](const FMasterDto &stayWithLatinName) {
            answer(withRoomsOfGuestFirst(rooms, stayWithLatinName.masterGuest));
        };
        // The rooms may be reserved under the guest's name in Latin letters.
        addMissingGuestData(enteredStay, {answer.owner(), showSortedRooms});
    };
    FCommonFacadeService::listBySyslistMeta("list_resrv_not_checkIn", condition, {answer.owner(), showRooms});
}

QString MasterCheckInByPolice::arrivalError() const
{
    const auto days = pricing.pricedFields().stayPeriod();
    const auto error = arrivalTooFarError(days.arr.date());
    return error.isEmpty() ? pricing.dayUseOpeningHoursError(days) : error;
}

QString MasterCheckInByPolice::departureError() const
{
    const auto days = pricing.pricedFields().stayPeriod();
    return days.dep < days.arr ? QStringLiteral("outhotel_no_lg_inlivetime") : tooManyNightsError(days);
}

void MasterCheckInByPolice::createGuestFields()
{
    listResrv = new SuggestDataInput(reservedRoomListDefinition,
                                     [this](const SuggestedRecordsCallback &answer) { fetchReservedRooms(answer); });
    auto *roomNumberField = new QLineEdit;
    setLocked(roomNumberField, "police");
    const auto isByHour = [this] { return stay->isDayuse(); };
    const auto isByNight = [this] { return !stay->isDayuse(); };
    const auto durationError = [this](const QVariant &) {
        return pricing.dayUseDurationError(pricing.pricedFields().stayPeriod());
    };
    // updateEnabledFields() sets the reasons for which fields are locked.
    guestFields = new FieldTable(
        this,
        {{"masterGuest.name", "name_colon", new QLineEdit, {.check = required("name_not_null")}},
         {"masterGuest.idNo",
          "id_card_no",
          makeIdNumberLineEdit(),
          {.onEdited = [this] { fillGuestFromDataInIdNo(); }}},
         {"masterBase.rmno", "room_no", roomNumberField},
         {"masterGuest.street", "address_colon", new QLineEdit},
         {"", "police_reserved_room", listResrv},
         {"", "", dur}, // the checkbox "Day use"
         {"masterBase.arr",
          "arriving_colon",
          new DateTimeField,
          {.check = [this](const QVariant &) { return arrivalError(); }, .possibleLockReasons = {"joinsOthers"}}},
         {"masterBase.dep",
          "leaving_colon",
          new DateTimeField,
          {.check = [this](const QVariant &) { return departureError(); },
           .possibleLockReasons = {"joinsOthers", "reservation", "byHour"}}},
         {"liveDayNum", // the number of nights
          "",
          new CusNumericStepper(0, 999),
          {.possibleLockReasons = {"joinsOthers", "reservation"}, .isShown = isByNight, .captionWidget = daysCaption}},
         {"liveHour", // the number of hours, for a day use
          "",
          new CusNumericStepper(1, 23),
          {.check = durationError, .isShown = isByHour, .isBesidePreviousField = true}},
         {"masterBase.remark", "remark", new QLineEdit, {.possibleLockReasons = {"joinsOthers"}}},
         {"", "police_companions", liveG}});
}

void MasterCheckInByPolice::createDetailsLayout()
{
    const auto guestForm = guestFields->form(ThreeFieldsPerLine),
               rateForm = rateFields->rateFieldTable->form(ThreeFieldsPerLine);
    guestForm->measures = rateForm->measures = checkInFormMeasures;
    rateForm.attachTo(rateFieldsContainer);
    auto keepsSpaceWhenHidden = rateFieldsContainer->sizePolicy();
    keepsSpaceWhenHidden.setRetainSizeWhenHidden(true);
    rateFieldsContainer->setSizePolicy(keepsSpaceWhenHidden);
    auto companionsPolicy = keepsSpaceWhenHidden;
    companionsPolicy.setHorizontalStretch(1); // the companions take the rest of their row
    liveG->setSizePolicy(companionsPolicy);
    depositForm->setMinimumHeight(Theme::size(
        2 * (double(Theme::ControlHeight) + checkInFormMeasures.verticalGap))); // a bank card needs two lines
    const Column detailsColumn{noMargin, guestForm, rateFieldsContainer, depositForm};
    detailsColumn->setSpacing(0);
    detailsColumn.attachTo(detailStep);
}

void MasterCheckInByPolice::opened()
{
    depositForm->resetForNewPayment(PaymentForm::Deposit);
    emptyListText = Language::text("police_asking");
    showGuestList();
    auto *policeSystem = new DeviceChannel(
        IntSocketUtil::POLICE, contextWhileOpen(), [this](const DeviceReply &reply) { handlePoliceSystemReply(reply); },
        [this](const QString &error) { showPoliceSystemFailure(error); });
    policeSystem->send(IntSocketUtil::scanPolice()); // asks for the registered guests
    guestGrid->setFocus();
}

// The window can't be closed during a save, because it still has to post the deposit.
void MasterCheckInByPolice::handleCloseRequest()
{
    if (!isCheckInRunning)
        UnsavedChanges::confirmLeave(detailStep, {this, [this] { dismiss(); }});
}

void MasterCheckInByPolice::handlePoliceSystemReply(const DeviceReply &reply)
{
    // The police system also confirms reports, with the same reply as for an empty list of guests. Such a confirmation
    // must not clear the list.
    const bool containsGuests = reply.message().contains(QLatin1String("TEXT:"));
    const bool mayBeConfirmation = reply.isSuccess() && !containsGuests; // or the list may be empty
    if (mayBeConfirmation && !policeSystemGuests.isEmpty())
        return;
    emptyListText = Language::text("list_nothing_found");
    if (!reply.isSuccess())
        showPoliceSystemFailure(reply.message()); // the following lines then empty the list
    QStringList messagesAboutSkippedGuests;       // their data is incomplete
    // Despite its name, this function reads the guests from a reply of the police system.
    const auto guests = MasterUtil::restrutScanDataByDVRN(reply, messagesAboutSkippedGuests);
    policeSystemGuests = RegisteredGuests::toPoliceGuestLogs(guests);
    if (!messagesAboutSkippedGuests.isEmpty())
        TheAlert::show(messagesAboutSkippedGuests.join(u'\n'));
    fetchStaysOfRegisteredGuests();
}

void MasterCheckInByPolice::showPoliceSystemFailure(const QString &reason)
{
    emptyListText = reason;
    showGuestList();
    TheAlert::show(reason);
}

void MasterCheckInByPolice::fetchStaysOfRegisteredGuests()
{
    // Clears the list first. If this request fails, the list must not offer guests who are already checked in.
    guestsWithServerData.clear();
    const auto showFoundGuests = [this](const QVariantList &rows) {
        guestsWithServerData = toRecords<PoliceGuestLog>(rows);
        is_done->setChecked(false);
        showGuestList();
        guestGrid->setFocus();
    };
    const Callback<Fault> failed{contextWhileOpen(), [this](const Fault &fault) {
                                     emptyListText = fault.faultString;
                                     showGuestList();
                                     MivoUtil::showFaultMessage(fault);
                                 }};
    FMasterFacadeService::listMasterGuestByPolice(policeSystemGuests,
                                                  {contextWhileOpen(), latestStaysRequest(showFoundGuests)}, failed);
}

void MasterCheckInByPolice::showGuestList()
{
    const auto typedRoomNumber = filterRmno->text().trimmed();
    RegisteredGuests::PoliceRecords guests;
    if (!typedRoomNumber.isEmpty())
        guests = RegisteredGuests::guestsRegisteredForRoom(guestsWithServerData, typedRoomNumber);
    else if (is_done->isChecked())
        guests = RegisteredGuests::guestsAlreadyCheckedIn(guestsWithServerData);
    else
        guests = RegisteredGuests::guestsToCheckIn(guestsWithServerData, rmno);
    {
        const QSignalBlocker signalBlocker(guestGrid);
        guestGrid->setRows(guests);
    }
    selectGuestInList(shownGuest);
    const bool isShownGuestInList = guestGrid->selectedItem().isValid();
    if (!guests.isEmpty() && !isShownGuestInList)
        selectGuestInList(guests.first());
    listStatusLabel->setText(guests.isEmpty() ? emptyListText : QString());
    saveOrDiscardEditsThenShowSelectedGuest();
}

void MasterCheckInByPolice::selectGuestInList(const std::optional<PoliceGuestLog> &guest)
{
    const QSignalBlocker signalBlocker(guestGrid);
    guestGrid->select(guest ? QVariant::fromValue(*guest) : QVariant());
}

// Shows the guest that is selected in the list. If the form has unsaved edits, it still shows the previous guest until
// the user has saved or discarded them. During a check-in, no other guest can be selected.
void MasterCheckInByPolice::saveOrDiscardEditsThenShowSelectedGuest()
{
    const bool areChecksRunning = !runningChecks.expired();
    if (isCheckInRunning || areChecksRunning)
        return selectGuestInList(shownGuest);
    const auto row = guestGrid->selectedItem();
    const auto selectedGuest = row.isValid() ? std::optional(toRecord<PoliceGuestLog>(row)) : std::nullopt;
    const bool hasUnsavedEdits = UnsavedChanges::find(detailStep) != nullptr;
    const bool isOtherGuestSelected = selectedGuest && selectedGuest != shownGuest;
    if (hasUnsavedEdits) {
        if (!isOtherGuestSelected)
            return; // the form keeps the edits of its guest

        selectGuestInList(shownGuest); // until the user has saved or discarded the edits
    }
    const auto showSelectedGuest = [this, selectedGuest] {
        selectGuestInList(selectedGuest);
        showGuest(selectedGuest);
    };
    UnsavedChanges::confirmLeave(detailStep, {this, showSelectedGuest});
}

void MasterCheckInByPolice::showGuest(const std::optional<PoliceGuestLog> &guest)
{
    shownGuest = guest;
    clearInputForPreviousGuest();
    auto *arrivalField = static_cast<DateTimeField *>(guestFields->control("masterBase.arr"));
    arrivalField->ddf->selectableRange.rangeEnd = currentArrivalTime().date();      // no later day can be selected
    auto walkIn = RegisteredGuests::createWalkIn(guest.value_or(PoliceGuestLog())); // a stay without a reservation
    // `pricing` sets the rate code again, together with everything that depends on it.
    const auto ratecode = std::exchange(walkIn.masterBase.ratecode, QString());
    stay.replaceRecord(walkIn);
    const bool needsRate = guest && !guest->rmtype.isEmpty() && !RegisteredGuests::joinsOccupiedRoom(*guest);
    if (needsRate)
        pricing.applySelectedRatecode(ratecode);
    if (guest && !guest->cardNo.isEmpty())
        applyMemberCardIfSameGuest(guest->cardNo);
    showCompanions(guest ? RegisteredGuests::findCompanionsToCheckIn(*guest, guestGrid->rows<PoliceGuestLog>())
                         : RegisteredGuests::PoliceRecords());
    updateEnabledFields();
}

void MasterCheckInByPolice::clearInputForPreviousGuest()
{
    listResrv->setText({});
    listResrv->invalidateSuggestedRecords(); // the list depends on the guest
    dur->setChecked(false);
    depositForm->setDueAndEnteredAmount(0);
    isEdited = isArrivalEdited = false;
    selectedStayLength = {};
    daysBeforeReservation.reset();
}

// Applies the card only if it belongs to the registered guest.
void MasterCheckInByPolice::applyMemberCardIfSameGuest(const QString &cardNo)
{
    const auto applyHolder = [this, stayAtRequest = *stay](const VipGuestInfoDto &member) {
        const auto memberData = QVariant::fromValue(member);
        const auto holder = GuestMatching::guestFromSource(GuestDataSource::Member, memberData);
        // A new stay has no other id than this serial number.
        const bool isStillShown = stayAtRequest.localId() == stay->localId();
        if (!isStillShown || !GuestMatching::isSameGuest(stay->masterGuest, holder))
            return;
        constexpr bool isDocumentScanned = true; // the police system has the data of the guest's document
        GuestMatching::applyFoundGuestData(*stay, stayAtRequest, GuestDataSource::Member, memberData,
                                           isDocumentScanned);
        guestFields->showChangesMadeOutsideForm(*stay);
    };
    FMemberFacadeService::fetchCardHolder(cardNo, {this, applyHolder});
}

void MasterCheckInByPolice::showCompanions(const RegisteredGuests::PoliceRecords &guests)
{
    companions = guests;
    qDeleteAll(liveG->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly));
    companionCheckBoxes.clear();
    Row row{noMargin};
    // The names share two columns of the form. Each takes a third of them at most.
    constexpr double rowWidth = 2 * fieldWidth + captionWidth, checkBoxWidth = 5 * fieldGap;
    const int nameWidth = Theme::size(rowWidth / std::max(3., double(guests.size())) - checkBoxWidth);
    for (const auto &guest : guests) {
        auto *checkBox = new QCheckBox(fontMetrics().elidedText(guest.name, Qt::ElideRight, nameWidth));
        checkBox->setToolTip(guest.name);
        checkBox->setChecked(true);
        connect(checkBox, &QCheckBox::clicked, this, [this] { isEdited = true; });
        companionCheckBoxes << checkBox;
        row->addWidget(checkBox);
    }
    row->addStretch();
    row.attachTo(liveG);
    setTabOrderByLayout(detailStep); // otherwise the new boxes would come last
    liveG->setVisible(!guests.isEmpty());
}

RegisteredGuests::PoliceRecords MasterCheckInByPolice::selectedCompanions() const
{
    RegisteredGuests::PoliceRecords checkedCompanions;
    for (qsizetype i = 0; i < companions.size(); ++i)
        if (companionCheckBoxes[i]->isChecked())
            checkedCompanions << companions[i];
    return checkedCompanions;
}

void MasterCheckInByPolice::updateEnabledFields()
{
    const auto &guest = shownGuest; // null if the list is empty
    const bool joinsOtherGuests = guest && RegisteredGuests::joinsOccupiedRoom(*guest);
    const bool hasReservation = listResrv->selectedItem().isValid();
    const bool listsFinishedCheckIns = is_done->isChecked();
    const bool isGuestWaiting = guest && guest->isDone != u"T";
    const bool isCheckInFinished = listsFinishedCheckIns && !isGuestWaiting;
    detailStep->setEnabled(!isCheckInRunning && !isCheckInFinished);
    okBtn->setEnabled(!isCheckInFinished); // stays enabled during a save, in order to keep the focus
    cancel->setEnabled(!isCheckInRunning);
    rateFieldsContainer->setEnabled(!joinsOtherGuests);
    rateFieldsContainer->setVisible(!hasReservation); // the reservation already determines the rate
    depositForm->setEnabled(!joinsOtherGuests);
    dur->setEnabled(!joinsOtherGuests && !hasReservation);
    setCaption(daysCaption, stay->isDayuse() ? "hour_colon" : "inlive_days_colon");
    guestFields->lock("joinsOthers", joinsOtherGuests);
    guestFields->lock("reservation", hasReservation);
    guestFields->lock("byHour", dur->isChecked());
    okBtn->setText(joinsOtherGuests ? Language::text("police_join", guest->rmno) : Language::text("police_confirm"));
}

// Updates the other dates and the length of stay, then the price.
void MasterCheckInByPolice::handleFieldEdited(const QByteArray &name)
{
    // The fields for the reserved room and the day use have no name. They may have changed the dates.
    const bool isPartOfStay = !name.isEmpty();
    if (!isPartOfStay)
        return applyChangedDates();
    auto &base = stay->masterBase;
    const StayPeriod previousPeriod{base.arr, base.dep};
    guestFields->writeFieldTo(*stay, name);
    StayPeriod days{base.arr, base.dep};
    const auto defaultDepartureTime = stay.loadedRecord().masterBase.dep.time();
    if (name == "masterBase.arr") {
        isArrivalEdited = true;
        selectedStayLength.setArrivalAndKeepLength(days, base.arr, DateUtils::serverTime(), defaultDepartureTime);
        if (stay->isDayuse())
            days.setHours(previousPeriod.exactHours());
    } else if (name == "masterBase.dep") {
        selectedStayLength = {}; // if the arrival changes later, this departure stays the same
    } else if (name == "liveDayNum") {
        selectedStayLength = {.nights = int(stay->liveDayNum.orZero())};
        days.setNights(selectedStayLength.nights, defaultDepartureTime);
    } else if (name == "liveHour") {
        days.setHours(stay->liveHour.orZero());
    }
    showDatesAndLength(days);
    // If the user has typed an invalid time of departure, the previous call leaves this field unchanged. But its date
    // has to follow the new arrival or length of stay.
    if (name != "masterBase.dep")
        guestFields->set("masterBase.dep", base.dep);
    pricing.handleEditedRateFields();
}

void MasterCheckInByPolice::applyChangedDates()
{
    selectedStayLength = {}; // if the arrival changes later, the departure stays the same
    showDatesAndLength({stay->masterBase.arr, stay->masterBase.dep});
    pricing.handleEditedRateFields();
}

void MasterCheckInByPolice::showDatesAndLength(const StayPeriod &days)
{
    stay->masterBase.arr = days.arr;
    stay->masterBase.dep = days.dep;
    stay->liveDayNum = days.nights();
    if (stay->isDayuse())
        stay->liveHour = days.hoursRoundedUp();
    guestFields->showChangesMadeOutsideForm(*stay);
}

void MasterCheckInByPolice::setBookedByHour(bool byHour)
{
    if (!byHour) {
        pricing.applySelectedStayClass(StayClass::ORDINARY);
        pricing.applySelectedRatecode(previousOvernightRatecode);
        return;
    }
    auto &base = stay->masterBase;
    previousOvernightRatecode = base.ratecode;
    pricing.applySelectedStayClass(StayClass::DAY_USE);
    constexpr int defaultHours = 2;
    base.dep = base.arr.addSecs(defaultHours * 3600);
    applyChangedDates();
}

void MasterCheckInByPolice::applySelectedReservation()
{
    const auto reservedRoom = listResrv->selectedItem();
    const bool hasReservation = reservedRoom.isValid();
    auto &base = stay->masterBase;
    if (hasReservation) {
        if (dur->isChecked())
            setBookedByHour(false);
        dur->setChecked(false);
        if (!daysBeforeReservation)
            daysBeforeReservation = {base.arr, base.dep};
        base.arr = dateTimeAt(value(reservedRoom, "arr").toDateTime().date(), base.arr.time());
        base.dep = dateTimeAt(value(reservedRoom, "dep").toDateTime().date(), base.dep.time());
        applyChangedDates();
    } else if (daysBeforeReservation) {
        base.arr = daysBeforeReservation->arr;
        base.dep = daysBeforeReservation->dep;
        daysBeforeReservation.reset();
        applyChangedDates();
    }
    auto *companionsField = liveG;
    companionsField->setVisible(!hasReservation && !companions.isEmpty()); // a reserved room gets only this guest
    updateEnabledFields();
}

void MasterCheckInByPolice::fillGuestFromDataInIdNo()
{
    guestFields->writeFieldTo(*stay, "masterGuest.idNo");
    if (!StringUtils::isIDCardNO(stay->masterGuest.idNo))
        return;
    const auto applyDataInIdNo = latestIdNoRequest([this, stayAtRequest = *stay](const QVariantMap &dataInIdNo) {
        const bool isIdNoUnchanged = stayAtRequest.masterGuest.idNo == stay->masterGuest.idNo;
        if (!isIdNoUnchanged)
            return;
        GuestMatching::applyFoundGuestData(*stay, stayAtRequest, GuestDataSource::IdNumber, dataInIdNo);
        guestFields->showChangesMadeOutsideForm(*stay);
    });
    GuestInfoFacadeService::validateIdCardNo(stay->masterGuest.idNo, {this, applyDataInIdNo});
}

void MasterCheckInByPolice::validateAndCheckIn()
{
    const bool areChecksRunning = !runningChecks.expired();
    if (isCheckInRunning || areChecksRunning)
        return;
    const auto guest = shownGuest;
    const bool hasReservation = listResrv->selectedItem().isValid();
    const auto *errorKey = RegisteredGuests::checkInError(guest, hasReservation);
    if (errorKey) {
        TheAlert::show(Language::text(errorKey));
        return;
    }
    const bool isRoomOccupied = RegisteredGuests::joinsOccupiedRoom(*guest);
    const auto quotedStay = stay->masterBase; // the dates and the price that the guest was told
    // The user may have selected the guest long ago, so the arrival is set to the current time. This would also correct
    // invalid dates, which the form has to reject instead.
    if (!isArrivalEdited && !isRoomOccupied && guestFields->isValid())
        pricing.setWalkInArrivalToNow();
    constexpr auto checkInPermission = "recept!fit!ci";
    if (!UserManager::checkAuthAndAlert(checkInPermission))
        return;
    QList<FieldTable *> forms{guestFields};
    if (!isRoomOccupied && !hasReservation)
        forms << rateFields->rateFieldTable;
    const auto inputPause = TypeAhead::pauseInput(this);
    runningChecks = inputPause;
    const CheckInRequest request{.guest = *guest,
                                 .isRoomOccupied = isRoomOccupied,
                                 .hasReservation = hasReservation,
                                 .quotedStay = quotedStay,
                                 .forms = forms,
                                 .inputPause = inputPause};
    FieldTable::submit(forms, {this, [this, request] { checkGuests(request); }});
}

void MasterCheckInByPolice::checkGuests(const CheckInRequest &request)
{
    guestFields->writeEditsTo(*stay);
    QStringList idNumbers{stay->masterGuest.idNo};
    const bool areCompanionsIncluded = !request.isRoomOccupied && !request.hasReservation;
    if (areCompanionsIncluded)
        for (const auto &companion : selectedCompanions())
            idNumbers << companion.idNo;
    ensureGuestsNotInOtherRooms(idNumbers, {this, [this, request] { continueWithCheckedGuests(request); }});
}

void MasterCheckInByPolice::continueWithCheckedGuests(const CheckInRequest &request)
{
    if (request.isRoomOccupied)
        joinOccupiedRoom(request.guest);
    else if (request.hasReservation)
        confirmPayment(request);
    else
        pricing.checkPricePermission({this, [this, request] { checkPrice(request); }});
}

void MasterCheckInByPolice::checkPrice(const CheckInRequest &request)
{
    const auto checkRatecode = [this, request] {
        pricing.checkRatecodeIsOffered({this, [this, request] { confirmPrice(request); }});
    };
    // Validates the form again, because prices may have arrived from the server meanwhile.
    FieldTable::submit(request.forms, {this, checkRatecode});
}

void MasterCheckInByPolice::confirmPrice(const CheckInRequest &request)
{
    confirmChangedPriceOrDates(request.quotedStay, stay->masterBase,
                               {this, [this, request] { confirmPayment(request); }});
}

void MasterCheckInByPolice::confirmPayment(const CheckInRequest &request)
{
    const auto checkIn = [this, request] {
        if (request.hasReservation)
            checkInToReservedRoom(request.guest);
        else
            checkInWalkIn(request.guest, request.inputPause);
    };
    depositForm->validateAndConfirm(*stay, {this, checkIn});
}

// Rejects the check-in if one of the guests is already in another room, unless the hotel allows that.
void MasterCheckInByPolice::ensureGuestsNotInOtherRooms(const QStringList &idNumbers, const Callback<> &proceed)
{
    const bool mayGuestHaveSeveralRooms = optionValue("walkin", "allow_same_idno_f") != u"F";
    if (idNumbers.isEmpty() || mayGuestHaveSeveralRooms) // empty after the last guest
        return proceed();
    const auto rejectIfInOtherRoom = [=, this](const QVariantList &stays) {
        for (const auto &other : stays) {
            const auto room = value(other, "rmno").toString();
            const bool isInOtherRoom = value(other, "sta") == StaySta::IN_HOUSE && room != stay->masterBase.rmno;
            if (isInOtherRoom) {
                TheAlert::show(TheAlert::formatQuestionWithNames(Language::text("no_one_ucard_to_more_house"),
                                                                 {room + u' ' + value(other, "name").toString()}));
                return;
            }
        }
        ensureGuestsNotInOtherRooms(idNumbers.mid(1), proceed); // checks the other guests
    };
    const MasterBase noStayYet; // so that no stay is omitted from the search
    MasterIdNoLiving::fetchStaysAndReservationsByIdNo(noStayYet, idNumbers.first(), {this, rejectIfInOtherRoom});
}

void MasterCheckInByPolice::joinOccupiedRoom(const PoliceGuestLog &guest)
{
    setCheckInRunning(true);
    const Callback<Fault> failed{this, [this](const Fault &fault) {
                                     setCheckInRunning(false);
                                     MivoUtil::showFaultMessage(fault);
                                 }};
    // The guests in the room may be stored under their names in Latin letters.
    const auto loadRoomStay = releaseAfter(TypeAhead::pauseInput(this), [=, this](const FMasterDto &enteredStay) {
        const auto addGuest = [=, this](const std::optional<FMasterDto> &roomStay) {
            addGuestToRoom(guest, enteredStay, roomStay, failed);
        };
        const Num idOfRoomStay = guest.hasMasterId.toDouble();
        StayDesk::load(idOfRoomStay, {this, addGuest}, failed);
    });
    addMissingGuestData(*stay, {this, loadRoomStay});
}

void MasterCheckInByPolice::addGuestToRoom(const PoliceGuestLog &guest, const FMasterDto &enteredStay,
                                           const std::optional<FMasterDto> &roomStay, const Callback<Fault> &failed)
{
    if (!roomStay || roomStay->masterBase.sta != StaySta::IN_HOUSE) {
        setCheckInRunning(false);
        TheAlert::show(Language::text("police_stay_gone"));
        return;
    }
    auto sharedStay = *roomStay;
    const auto joinedGuest = RegisteredGuests::addOrUpdateGuestInStay(sharedStay, guest, enteredStay).masterBase;
    const auto saveStay = [this, sharedStay, previousStay = *roomStay] {
        auto *save = new StaySave(sharedStay, previousStay);
        save->keepsTrayItem = true; // it may contain the user's unsaved edits of this stay
        startSave(save);
    };
    // A co-guest who was expected in this room is checked in before the save.
    const bool wasExpected = joinedGuest.sta == StaySta::RESERVED;
    if (!wasExpected)
        return saveStay();
    const Num noReservation;
    const auto handleCheckedIn = [saveStay](const std::optional<FMasterDto> &) { saveStay(); };
    FMasterFacadeService::checkIn(noReservation, {joinedGuest.id.toString()}, {this, handleCheckedIn}, failed);
}

// Checks the guest into a reserved room, which keeps the rate and the codes of the reservation.
void MasterCheckInByPolice::checkInToReservedRoom(const PoliceGuestLog &guest)
{
    setCheckInRunning(true);
    auto *save = new StaySave(*stay, {}); // there is no earlier version of the stay
    const auto reservedRoom = listResrv->selectedItem();
    const auto booker = value(reservedRoom, "name").toString();
    auto room = RegisteredGuests::createRoomAssignmentForCheckIn(reservedRoom, guest, *stay);
    room.valueMap[UnansweredCheckIns::enteredDepositKey] = depositForm->amount().toDouble();
    save->sendRequest = [enteredStay = *stay, booker, room](const Callback<FMasterDto> &saved,
                                                            const Callback<Fault> &failed) {
        const auto checkIn = releaseAfter(TypeAhead::pauseInput(), [=](const FMasterDto &completedStay) {
            checkInToBookedRoom(completedStay, room, booker, saved, failed);
        });
        addMissingGuestData(enteredStay, {UserManager::sessionContext(), checkIn});
    };
    startSave(save);
}

void MasterCheckInByPolice::checkInWalkIn(const PoliceGuestLog &guest, const std::shared_ptr<void> &inputPause)
{
    auto walkInStay = *stay;
    const bool hasMemberRate = pricing.rateKind().requiredPartner == RateKind::Member;
    if (!hasMemberRate)
        walkInStay.masterBase.setMemberCard(""); // the stay only keeps the card for a member rate
    RegisteredGuests::addCompanionsAsSharers(walkInStay, guest, selectedCompanions());
    const auto checkIn = releaseAfter(inputPause, [this](const FMasterDto &walkIn) { saveWalkIn(walkIn); });
    // If the user opens the guest's reservation instead, this window closes, and the entered deposit isn't posted.
    // Tells the user so.
    const auto reportDepositNotTaken = [deposit = depositForm->amount()] {
        if (deposit.hasValue() && deposit != Money(0))
            TheAlert::show(Language::text("deposit_not_taken", deposit));
    };
    const auto confirmDespiteReservation = [=, this](const FMasterDto &walkIn) {
        confirmWalkInDespiteReservation(walkIn, {this, [=] { checkIn(walkIn); }},
                                        {UserManager::sessionContext(), reportDepositNotTaken});
    };
    addMissingGuestData(walkInStay, {this, confirmDespiteReservation});
}

void MasterCheckInByPolice::saveWalkIn(FMasterDto walkInStay)
{
    setCheckInRunning(true);
    MasterUtil::prepareData(walkInStay);
    walkInStay.valueMap[UnansweredCheckIns::enteredDepositKey] = depositForm->amount().toDouble();
    auto *save = new StaySave(walkInStay, {}); // there is no earlier version of the stay
    save->sendRequest = [walkInStay](const Callback<FMasterDto> &saved, const Callback<Fault> &failed) {
        const auto send = [=](const FMasterDto &stay, [[maybe_unused]] const FMasterDto &serverVersion,
                              const Callback<Fault> &sendFailed) {
            StayDesk::checkInRegisteredGuests(stay, saved, sendFailed);
        };
        const auto &declined = failed; // the user may decide not to save
        mergeAndSendEdits(walkInStay, {}, {UserManager::sessionContext(), send}, failed, declined);
    };
    startSave(save);
}

void MasterCheckInByPolice::startSave(StaySave *save)
{
    save->followUp.isGuestDataFromPolice = true;
    // If no deposit was entered, takeDeposit() goes on to openStayAfterCheckIn() at once.
    connect(save, &StaySave::finished, this, &MasterCheckInByPolice::takeDeposit);
    connect(save, &StaySave::failed, this, [this](const Fault &fault) {
        setCheckInRunning(false);
        if (fault.kind == Fault::Business) // another user may have checked the guest in
            fetchStaysOfRegisteredGuests();
    });
    connect(save, &StaySave::dirtyRoomDeclined, this, [this] { setCheckInRunning(false); });
    save->start();
}

void MasterCheckInByPolice::takeDeposit(const FMasterDto &checkedInStay)
{
    const auto handlePayment = [this, id = checkedInStay.masterBase.id](bool isPosted, const QList<Num> &folioLines) {
        // Stores in the stay how the deposit was paid. `line` is its entry in the guest's account.
        for (const auto line : folioLines)
            AccountSubFacadeService::updateMasterPayway(id.toString(), line);
        openStayAfterCheckIn(id, isPosted ? QVariant() : depositForm->failedPaymentFieldValues());
    };
    depositForm->submitCheckInDeposit(checkedInStay, {this, handlePayment});
}

void MasterCheckInByPolice::openStayAfterCheckIn(Num id, const QVariant &refusedPayment)
{
    depositForm->resetForNewPayment(PaymentForm::Deposit);
    isEdited = false;
    setCheckInRunning(false);
    constexpr auto depositStep = StaticConst::MASTER_STEP4, actionsStep = StaticConst::MASTER_STEP5;
    const auto stepToOpen = refusedPayment.isValid() ? depositStep : actionsStep;
    const auto openCheckedInStay = [this, id, refusedPayment, stepToOpen] {
        close();
        openStay(id, StayScreenChoice::Automatic, stepToOpen,
                 [refusedPayment](FMasterDto &stay) { stay.value = refusedPayment; });
    };
    if (orgPage == OpenedFromStay)
        return openCheckedInStay();
    const auto openStayOrContinueWithList = [this, openCheckedInStay](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            openCheckedInStay();
        else
            fetchStaysOfRegisteredGuests();
    };
    TheAlert::ask(Language::text("police_checked_in"), TheAlert::YES | TheAlert::NO, {this, openStayOrContinueWithList},
                  {.defaultButtonFlag = TheAlert::YES});
}

void MasterCheckInByPolice::setCheckInRunning(bool isRunning)
{
    isCheckInRunning = isRunning;
    if (isRunning)
        okBtn->setFocus(); // otherwise nothing has the focus when the form is disabled
    updateEnabledFields();
}
