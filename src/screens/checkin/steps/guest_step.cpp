#include "screens/checkin/steps/guest_step.h"

#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/guest/guest_profile.h"
#include "hotel/guest/guest_service.h"
#include "hotel/member/member_service.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/cards/member_registration.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/guest_form.h"
#include "screens/stay/guests/member_card_reader_button.h"
#include "screens/stay/guests/room_guests.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/sex_button_bar.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"

static constexpr int guestNumberButtonWidth = 60;

MasterStepContainer2::MasterStepContainer2(ShownStay &stay)
    : MasterStepContainer2(stay, RoomGuests::Options(), new DocumentScanner)
{}

MasterStepContainer2::MasterStepContainer2(ShownStay &stay, RoomGuests::Options options, DocumentScanner *scanner)
    : StayScreenStep(stay)
    , nameinput(new SuggestDataInput(
          SuggestScanNamePanel,
          [this](const QString &input, const SuggestedRecordsCallback &answer) { suggestNames(input, answer); }))
    , guestForm(new GuestForm(nameinput))
    , warnBtn(scanner) // the button that starts a scan
    , memReadCard(new MemberCardReaderButton)
    , btn_addvip(new QPushButton(icon("member"), {}))
    , btnbar(new SingleChoiceButtonBar({}, guestNumberButtonWidth)) // a button for each guest
    , addBtn(new QPushButton(icon("add"), {}))
    , subBtn(new QPushButton(icon("delete"), {}))
    , btn_guest_file(new QPushButton(icon("guest"), {}))
{
    options.writeInputToGuestsCallback = [this] { getPageValues(); };
    options.getEditedGuestIndex = [this] { return shownGuestIndex; };
    guests = new RoomGuests(this, stay, warnBtn, options);
    createLayout();
    connectButtons();
    connectGuestForm();
    connect(warnBtn, &DocumentScanner::documentsFound, this, &MasterStepContainer2::offerScannedGuests);
    connectMemberCardReader();
    connectGuests();
    callNowAndOnLanguageChange(this, [this] { guestForm->clearErrorsFromSaving(); }); // they are in the old language
}

void MasterStepContainer2::createLayout()
{
    nameinput->showWhenFocusIn = false; // the drop-down list only opens when the user types
    setPlaceholder(nameinput->textInput, "guest_unnamed");
    setText(addBtn, "add_one_house");
    showShortcutInToolTip(addBtn, Qt::ALT | Qt::Key_A);
    setTip(subBtn, "delete_label");
    setTip(btn_guest_file, "guest_file_model");
    for (auto *button : {addBtn, subBtn, btn_guest_file, btn_addvip}) // otherwise, the row is too wide in English
        setStyleClass(button, "narrow");
    Column{Row{btnbar, addBtn, subBtn, stretch, guestForm->moreBtn, btn_guest_file, btn_addvip, memReadCard, warnBtn},
           guestForm, stretch}
        .attachTo(this);
    btn_addvip->setHidden(!isVipSystemAvailable());
}

void MasterStepContainer2::connectButtons()
{
    connect(btnbar, &SingleChoiceButtonBar::changedByUser, this, &MasterStepContainer2::selectGuestIfCurrentIsValid);
    connect(addBtn, &QPushButton::clicked, this, &MasterStepContainer2::validateAndAddAnotherGuest);
    connect(subBtn, &QPushButton::clicked, this, &MasterStepContainer2::removeShownGuest);
    // Applies the entered data first, because it may identify the guest as a member.
    connect(btn_addvip, &QPushButton::clicked, this, [this] {
        FieldTable::finishEdits(this, {contextWhileOpen(), [this] { showOrCreateMemberCard(); }});
    });
    connect(btn_guest_file, &QPushButton::clicked, this, &MasterStepContainer2::openProfile);
}

void MasterStepContainer2::selectGuestIfCurrentIsValid(int index)
{
    btnbar->setSelectedIndex(shownGuestIndex); // until the current guest is validated
    FieldTable::finishEdits(this, {contextWhileOpen(), [this, index] {
                                       getPageValues();
                                       showGuestOrBlockAtIndex(index);
                                   }});
}

void MasterStepContainer2::connectGuestForm()
{
    connect(guestForm, &GuestForm::edited, this, [this] {
        getPageValues();            // writes the fields into the stay
        stay.notifyRecordChanged(); // updates the summary beside the form
    });
    connect(nameinput, &DropField::changedByUser, this, &MasterStepContainer2::handleNameEdited);
    guests->connectIdNoAndCardFields(
        static_cast<QLineEdit *>(guestForm->inputOfField("idNo")),
        static_cast<MemberCardNumberInput *>(guestForm->inputOfField("masterBase.memberNo")),
        [this] { return shownGuestIndex; });
    connect(static_cast<DropField *>(guestForm->inputOfField("nation")), &DropField::changedByUser, this,
            [this] { guests->handleCountryEdited(shownGuestIndex); });
}

void MasterStepContainer2::connectMemberCardReader()
{
    connect(memReadCard, &QPushButton::clicked, this, [this] {
        getPageValues();
        guestDuringMemberCardRead = shownGuest();
        memReadCard->saveDelayToken = guests->createSaveDelayToken(); // a save waits until the card is read
    });
    connect(memReadCard, &MemberCardReaderButton::cardRead, this,
            [this](const MemberWithCardDto &card) { guests->assignMemberCard(guestDuringMemberCardRead, card); });
}

void MasterStepContainer2::connectGuests()
{
    connect(guests, &RoomGuests::guestChanged, this, [this](int index) {
        if (index == shownGuestIndex)
            refreshGuestForm();
    });
    connect(guests, &RoomGuests::requestedDocumentAssigned, this, &MasterStepContainer2::showGuestOrBlockAtIndex);
    connect(guests, &RoomGuests::countChanged, this, &MasterStepContainer2::showGuestAfterAddOrRemove);
}

void MasterStepContainer2::setPageValues()
{
    updateScanningOnAllSteps();
    // If the same stay is shown again while the user edits its guests, for example after a save, the same guest stays
    // selected.
    const auto id = stay->masterBase.id;
    const bool isThisStepOpen = openFlag();
    const bool isSameStay = isThisStepOpen && !stay->isNew() && id == shownStayId;
    shownStayId = id;
    constexpr int mainGuest = 0;
    shownGuestIndex = isSameStay ? std::min(shownGuestIndex, guests->count() - 1) : mainGuest;
    const auto sexes = SuggestedRecords(LocalDBUtil::getCodeBaseByParentCode("sex")).rows;
    static_cast<SexButtonBar *>(guestForm->inputOfField("sex"))->setCodeRows(sexes);
    // The first sex in the list is the default for a new guest. Like a change by the server, it isn't an edit of the
    // user. A stay from the tray was already edited.
    if (stay->isNew() && !stay->isTray && stay->masterGuest.sex.isEmpty())
        stay.applyServerChange(
            [&](FMasterDto &newStay) { newStay.masterGuest.sex = value(sexes.value(0), "code").toString(); });
    rebuildGuestSelectionButtons();
    showGuestAt(shownGuestIndex);
    updateFieldLocks();
}

void MasterStepContainer2::rebuildGuestSelectionButtons()
{
    const int count = guests->count();
    QStringList numbers;
    for (int i = 1; i <= count; ++i)
        numbers.append(QString::number(i));
    btnbar->setTexts(numbers);
    btnbar->setSelectedIndex(shownGuestIndex);
    btnbar->setVisible(count > 1);
    subBtn->setVisible(count > 1);
}

void MasterStepContainer2::showGuestAt(int index)
{
    shownGuestIndex = index;
    btnbar->setSelectedIndex(index);
    showFieldHint(guestForm->inputOfField("idNo"), {}); // the hint was about the previous guest
    refreshGuestForm();
}

int MasterStepContainer2::shownGuestOrBlockIndex(const FMasterDto &otherVersion) const
{
    const int index = RoomGuests::indexInOtherVersion(shownGuest(), otherVersion);
    const bool isFound = index >= 0;
    return isFound ? index : shownGuestIndex;
}

void MasterStepContainer2::showGuestOrBlockAtIndex(int index)
{
    if (index == shownGuestIndex || index >= guests->count())
        return;
    showGuestAt(index);
    stay.notifyRecordChanged();
}

void MasterStepContainer2::refreshGuestForm()
{
    guestForm->showGuest(shownGuest());
    const bool hasProfile = shownGuest().masterGuest.profileId.orZero() > 0;
    const bool hasProfileScreen = Views::hasScreen(StaticConst::CLIENT_GUEST_DETAIL); // not in all program versions
    btn_guest_file->setVisible(hasProfile && hasProfileScreen);
    const bool isMember = !shownGuest().masterBase.memberNo.isEmpty();
    const bool canSaveNewCard = !StayFieldLocks(*stay).areAllFieldsLocked;
    setTip(btn_addvip, isMember ? "look_vip_msg" : "dev_vip"); // "View member", "Register as member"
    btn_addvip->setEnabled(isMember || canSaveNewCard);
}

void MasterStepContainer2::getPageValues() { guestForm->writeEditsTo(shownGuest()); }

void MasterStepContainer2::scanDocumentsOnAllSteps(QObject *owner)
{
    contextWhileScreenOpen = owner;
    updateScanningOnAllSteps();
}

// If the guest is expected today, the scanner also reads documents while another step is shown. The guest may place a
// document on it before the user opens this step.
void MasterStepContainer2::updateScanningOnAllSteps()
{
    const bool isArrivalDue = stay->isNew() || stay->masterBase.arr.date() <= DateUtils::localTime().date();
    // Without scanDocumentsOnAllSteps(), documents are only read while this step is open.
    const bool scansOnAllSteps = contextWhileScreenOpen && isArrivalDue && StayDesk::isNewOrReserved(*stay);
    const bool isAlreadyScanning = allStepsScannerConnection != nullptr;
    if (scansOnAllSteps == isAlreadyScanning)
        return;
    delete allStepsScannerConnection; // disconnects the scanner
    if (scansOnAllSteps) {
        allStepsScannerConnection = new QObject(contextWhileScreenOpen);
        guests->connectScannerDevice(allStepsScannerConnection);
    } else if (openFlag()) {
        guests->connectScannerDevice(contextWhileOpen());
    }
}

void MasterStepContainer2::opened()
{
    openRecordOnThisStepNextTime(); // when the user comes back to this stay
    guestForm->showChangesMadeOutsideForm(shownGuest());
    updateFieldLocks();
    if (allStepsScannerConnection)
        warnBtn->readAlreadyPlacedDocuments();
    else
        guests->connectScannerDevice(contextWhileOpen());
    if (!memReadCard->isHidden())
        memReadCard->connectReader(contextWhileOpen());
    // Sent when the user has found a member with the member search. `action` tells whether the guest holds the card:
    // ListMemberQueryWnd::guestIsHolder or guestIsNotHolder.
    EventLocator::listen(EventTypes::MAINVIPSEL, contextWhileOpen(),
                         [this](const QString &action, const QVariant &card) {
                             guests->assignMemberCard(shownGuest(), action, value(card, "card_no").toString());
                         });
    nameinput->setFocus(Qt::TabFocusReason);
}

void MasterStepContainer2::updateFieldLocks()
{
    const StayFieldLocks locks(*stay);
    guestForm->updateFieldLocks(locks);
    for (auto *button : QList<QPushButton *>{addBtn, subBtn, warnBtn})
        button->setEnabled(!locks.areAllFieldsLocked);
    memReadCard->setEnabled(!locks.areAllFieldsLocked && !locks.isMemberCardLocked);
}

void MasterStepContainer2::closed()
{
    StayScreenStep::closed();
    guestForm->clearErrorsFromSaving();
    guestForm->setOtherFieldsShown(false);
}

void MasterStepContainer2::addGuest()
{
    if (guests->addGuest())
        showGuestAfterAddOrRemove(guests->count() - 1);
}

void MasterStepContainer2::validateAndAddAnotherGuest()
{
    // If a field is invalid, finishEdits() focuses it instead of calling addGuest().
    FieldTable::finishEdits(this, {contextWhileOpen(), [this] { addGuest(); }});
}

void MasterStepContainer2::removeShownGuest()
{
    if (guests->count() == 1)
        return;
    if (shownGuest().isMainGuest())
        TheAlert::show(Language::text("main_guest_not_delete"));
    else
        guests->remove(shownGuestIndex);
}

void MasterStepContainer2::showGuestAfterAddOrRemove(int index)
{
    shownGuestIndex = index;
    rebuildGuestSelectionButtons();
    guestForm->setOtherFieldsShown(false);
    showGuestAt(index);
    stay.notifyRecordChanged();
    nameinput->setFocus();
}

QHash<QString, ScannedGuest> MasterStepContainer2::scannedGuestsByIdNo() const
{
    return warnBtn->scannedGuestsOfStay(*stay);
}

void MasterStepContainer2::handleSaved(const FMasterDto &answer) { guests->handleSaved(answer); }

void MasterStepContainer2::assignScannedDocuments() { guests->assignScannedDocuments(); }

void MasterStepContainer2::offerScannedGuests(const QList<ScannedGuest> &documents)
{
    scannedGuestRows.clear();
    for (const auto &document : documents)
        scannedGuestRows.append(GuestMatching::scannedGuestToRow(document));
    // While the user types a name, the list contains previous guests. It must not change while the user is selecting
    // one of them.
    if (nameinput->text().isEmpty())
        nameinput->setSuggestedRecords(scannedGuestRows);
    else if (!nameinput->textInput->isModified())
        nameinput->invalidateSuggestedRecords(); // the list for an empty name may be outdated
}

// Searches previous guests. Without a name, offers the scanned documents.
void MasterStepContainer2::suggestNames(const QString &input, const SuggestedRecordsCallback &answer)
{
    if (input.isEmpty())
        return answer(scannedGuestRows);
    const bool isTooShortForSearch = input.size() == 1;
    if (isTooShortForSearch)
        return answer({});
    searchGuestProfiles(input.trimmed(), answer);
}

void MasterStepContainer2::searchGuestProfiles(const QString &input, const SuggestedRecordsCallback &answer)
{
    GuestInfoFacadeService::findByGuestSearchDtoMIVO(GuestSearchDto::fromText(input), answer);
}

void MasterStepContainer2::handleNameEdited()
{
    // Only a row that the user has selected identifies the guest, because several people may have the same name.
    const auto row = nameinput->panel()->hasUserSelection() ? nameinput->selectedItem() : QVariant();
    if (row.isValid())
        guests->replaceGuest(shownGuestIndex, row);
    else
        guests->handleNameEdited(shownGuestIndex);
}

bool MasterStepContainer2::validate()
{
    guestForm->clearErrorsFromSaving();
    for (int i = 0; i < guests->count(); ++i) {
        const auto error = guests->validateBeforeSave(i);
        const bool isValid = !error.field;
        if (isValid)
            continue;
        guestForm->setOtherFieldsShown(false); // the wrong field is one of the main fields
        showGuestOrBlockAtIndex(i);
        return rejectField(guestForm->inputOfField(error.field), error.text);
    }
    return true;
}

void MasterStepContainer2::runSaveChecks(const Callback<> &allowed) { guests->runSaveChecks(allowed); }

void MasterStepContainer2::showOrCreateMemberCard()
{
    getPageValues();
    const auto memberSystem = optionValue("member", "interface_mod");
    const bool hasOtherMemberSystem = memberSystem == u"SHVQ" || memberSystem == u"SIEBEL"; // the codes of two systems
    if (hasOtherMemberSystem)
        return applyForNewMemberCard(); // even if the guest already has a card
    const auto guest = shownGuest();
    const auto &existingCardNo = guest.masterBase.memberNo;
    if (!existingCardNo.isEmpty()) { // only shows the card, so there is no selection to handle
        ListMemberQueryWnd::open(existingCardNo, {}, MemberSearchPurpose::ShowCard);
        return;
    }
    // Late replies are assigned to the guest who was shown at the time of the request.
    const auto assignNewCard = [this, guest](const QString &cardNo) {
        guests->assignMemberCard(guest, ListMemberQueryWnd::guestIsHolder, cardNo);
    };
    openMemberRegistration(guest.masterGuest, guest.masterBase.salesman, {this, assignNewCard}, warnBtn);
}

void MasterStepContainer2::applyForNewMemberCard()
{
    const auto person = shownGuest().masterGuest;
    if (person.mobile.isEmpty()) {
        rejectField(guestForm->inputOfField("mobile"), "vqcard_member_mobile");
        return;
    }
    if (person.idNo.isEmpty()) {
        rejectField(guestForm->inputOfField("idNo"), "vqcard_member_idno");
        return;
    }
    const auto showSuccess = [] { TheAlert::show(Language::text("vqcard_member_success")); };
    const auto applyForSilverCard = [this, person, showSuccess] {
        CardFacadeService::vqApplySliverCard(person, {this, showSuccess});
    };
    TheAlert::confirmDefaultNo(Language::text("vqcard_member_message", person.name, person.mobile),
                               {this, applyForSilverCard});
}

void MasterStepContainer2::openProfile()
{
    const auto open = [](const std::optional<GuestInfoDto> &profile) {
        if (profile)
            Views::openClient(StaticConst::CLIENT_GUEST_DETAIL, QVariant::fromValue(*profile));
    };
    GuestInfoFacadeService::findDtoById(shownGuest().masterGuest.profileId, {contextWhileOpen(), open});
}
