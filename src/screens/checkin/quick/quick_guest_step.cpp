#include "screens/checkin/quick/quick_guest_step.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/shared/event_types.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/guest_form.h"
#include "screens/stay/guests/member_card_reader_button.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/panels/the_alert.h"

// The scanner gets this number with each request. Its driver defines the meaning. Other forms send 10.
static constexpr int quickCheckInScannerNumber = 20;

static constexpr int scanModeButtonWidth = 130;

MasterQuickClieckStepContainer2::MasterQuickClieckStepContainer2(ShownStay &stay)
    : MasterStepContainer2(
          stay,
          {.createSwitchToRoomOfScannedGuest = [this](const ScannedGuest &document,
                                                      const QString &stayIdAtScan) -> std::function<void()> {
               // The returned function switches to the guest's room and assigns the document there. If the user selects
               // the guests from a list instead, it does nothing. Null would assign the document in the shown room.
               const auto assignNothing = [] {};
               if (letsUserSelectGuest())
                   return assignNothing;
               return createSwitchToRoomOfScannedGuest(document, stayIdAtScan);
           },
           .isSaveRunning = [this] { return isSaving(); },
           .requiredFields = MasterUtil::RequiredGuestField::Name | MasterUtil::RequiredGuestField::IdType,
           .validatesWithAuthorities = false,
           .allowsDuplicateNonNationalIds = true,
           .asksBeforeUsingMemberCard = true,
           .checksInOnSave = true,
           .addsGuestPerScan = true,
           .isBookerOfSeveralRooms = [this](const QString &name) { return bookersWithSeveralRooms.contains(name); }},
          new DocumentScanner(quickCheckInScannerNumber, DocumentScanner::NoPhotos))
    , scanmodeBtnBar(new SingleChoiceButtonBar({"linksweep_onehouse_arr"}, // the modes "Continuous" and "Single room"
                                               scanModeButtonWidth))
{
    // This form is short: it has no buttons for member cards and for less common fields.
    memReadCard->hide();
    btn_addvip->hide();
    guestForm->moreBtn->hide();
    guestForm->setFieldSpacing(
        {.paddingLeft = 0, .paddingTop = 12, .paddingRight = 0, .horizontalGap = 12, .verticalGap = 12});
    scanmodeBtnBar->setSelectedIndex(AssignAutomatically);
    connect(&stay, &ShownStay::recordChanged, this,
            [this] { EventLocator::dispatchEvent(EventTypes::MASTER_QUICK_CURRENT_DTO_CHANGED, shownGuest()); });
    connect(guests, &RoomGuests::requestedDocumentAssigned, this,
            &MasterQuickClieckStepContainer2::guestNameComesFromDocument);
    connectFocusChanges();
}

void MasterQuickClieckStepContainer2::connectFocusChanges()
{
    connect(scanmodeBtnBar, &SingleChoiceButtonBar::selectionFinished, this,
            &MasterQuickClieckStepContainer2::focusNameField);
    auto *guestNumberButtons = btnbar;
    connect(guestNumberButtons, &SingleChoiceButtonBar::selectionFinished, this, [this](int index) {
        if (index == shownGuestIndex) // otherwise the shown guest has errors, which have to be corrected first
            focusNameField();
    });
    auto *scanButton = warnBtn;
    connect(scanButton, &QPushButton::clicked, this, [this] {
        if (letsUserSelectGuest())
            focusNameField(); // the drop-down list of this field offers the documents
        else
            Q_EMIT guestNameComesFromDocument(); // the scan that begins now will find the name
    });
}

bool MasterQuickClieckStepContainer2::letsUserSelectGuest() const
{
    return scanmodeBtnBar->selectedIndex() == SelectFromScannedGuests;
}

void MasterQuickClieckStepContainer2::opened()
{
    earlierScannedNames.reset();
    MasterStepContainer2::opened();
    EventLocator::dispatchEvent(EventTypes::MASTER_QUICK_REFRESH_DETAIL_LIST); // the screen reloads the list of rooms
}

void MasterQuickClieckStepContainer2::focusNameField()
{
    nameinput->setFocus(Qt::TabFocusReason);
    focusAfterAction(nameinput->textInput); // ignores a second Enter, which may be meant for the previous room
}

void MasterQuickClieckStepContainer2::assignDocument(const ScannedGuest &document) { guests->assignDocument(document); }

bool MasterQuickClieckStepContainer2::canReplaceMainGuestWithoutAsking() const
{
    constexpr int mainGuest = 0;
    return guests->canReplaceWithoutAsking(mainGuest);
}

void MasterQuickClieckStepContainer2::offerScannedGuests(const QList<ScannedGuest> &documents)
{
    if (documents.isEmpty() && !isAncestorOf(window()->focusWidget()))
        focusNameField(); // no document was found, so the user has to enter the name
    const bool canSortNewGuestsFirst = letsUserSelectGuest() && earlierScannedNames;
    MasterStepContainer2::offerScannedGuests(
        canSortNewGuestsFirst ? GuestMatching::sortNewGuestsFirst(documents, *stay, *earlierScannedNames) : documents);
    const bool isAwaitingName = nameinput->text().isEmpty() && nameinput->textInput->hasFocus();
    if (letsUserSelectGuest() && !documents.isEmpty() && isAwaitingName)
        nameinput->openDropDown(); // lets the user select the guest with a single key
    // The first report contains the documents that were already on the scanner. After an empty report, none of them is
    // there any more.
    const bool isFirstReport = !earlierScannedNames;
    if (isFirstReport || documents.isEmpty()) {
        earlierScannedNames.emplace();
        for (const auto &document : documents)
            *earlierScannedNames << document.name;
    }
}

void MasterQuickClieckStepContainer2::searchGuestProfiles(const QString &input, const SuggestedRecordsCallback &answer)
{
    FCommonFacadeService::listBySyslistMeta("list_guest_profile_f", bindSqlValues(u"a.name LIKE ?", {input + '%'}),
                                            answer);
}

// Unlike the base class, also removes the main guest. The first co-guest then becomes the main guest.
void MasterQuickClieckStepContainer2::removeShownGuest()
{
    if (guests->count() == 1)
        return;
    const auto &sta = shownGuest().masterBase.sta;
    const bool isNew = shownGuest().isNew();
    const bool canBeDeleted = isNew || sta == StaySta::IN_HOUSE || sta == StaySta::RESERVED;
    if (canBeDeleted)
        guests->remove(shownGuestIndex, "u_ok_delete_com_p"); // "Delete the co-guest {0}?"
    else if (sta == StaySta::DELETED)
        TheAlert::show(Language::text("yet_delete_sta"), TheAlert::noTitle); // "This co-guest is already deleted."
}
