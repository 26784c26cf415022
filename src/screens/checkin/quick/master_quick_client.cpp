#include "screens/checkin/quick/master_quick_client.h"

#include "app/open_stay.h"
#include "app/rights.h"
#include "base/date_utils.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/guest/guest_matching.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/reservation/rooms.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_service.h"
#include "hotel/texts/row_texts.h"
#include "remote/call_context.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/checkin/quick/quick_guest_step.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "screens/stay/folio/deposit_step.h"
#include "screens/stay/folio/deposit_transfer.h"
#include "screens/stay/record/summaries.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/nameless_rooms.h"
#include "screens/stay/saving/stay_merge.h"
#include "screens/stay/saving/stay_save.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/grids/grid.h"
#include "ui/input/queued_click.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QLabel>

namespace {

// The screen shows summaries with the names "ms1" to "ms5". Only these two of them have a step, which can be opened.
constexpr QLatin1String GuestStepName("ms2"), DepositStepName("ms4");

QList<SummaryLineDefinition> guestSummaryLineDefinitions()
{
    return {{"name_colon", [](const FMasterDto &stay) { return stay.masterGuest.name; }},
            {"id_card_no", [](const FMasterDto &stay) { return stay.masterGuest.idNo; }},
            {"sex_colon", [](const FMasterDto &stay) { return MivoUtil::labelFunctionSex(stay.masterGuest.sex); }},
            {"cellphone_colon", [](const FMasterDto &stay) { return stay.masterGuest.mobile; }},
            {"vip_no_colon", [](const FMasterDto &stay) { return stay.masterBase.memberNo; }}};
}

// A room can be in house before its guest's name is known. The guest then still has to be entered.
bool hasCheckedInGuests(const ResrvListDto &room)
{
    return room.sta == StaySta::IN_HOUSE && !room.name.isEmpty() && room.name != StaticConst::NoName;
}

bool hasGuestMatching(const FMasterDto &stay, const auto &matches)
{
    return matches(stay.masterGuest) || std::ranges::any_of(stay.masterLiveList, matches, &FMasterDto::masterGuest);
}

// The narrow column has no space for the cents of large amounts.
auto createCompactAmountFormatter(const char *field)
{
    return [field](const QVariant &line) -> QVariant {
        const auto amount = value(line, field);
        const auto text = amountTextRoundedIfLarge(amount.value<Money>());
        const bool hasCents = text.contains(u'.');
        return hasCents ? amount : text.toDouble(); // the list shows a double without cents
    };
}

// The remark and further notices about the stay.
class GuestNotes : public StepSummaryPanel
{
public:
    explicit GuestNotes(ShownStay &stay)
        : StepSummaryPanel(stay)
        , notesLabel(new ElidedLabel)
    {
        notesLabel->setWordWrap(true);
        notesLabel->setAlignment(Qt::AlignTop);
        notesLabel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
        Column{{notesLabel, 1}}.attachTo(content());
    }

    void setPageValues() override
    {
        QStringList lines{stay->masterBase.remark};
        for (const auto &line : noticeSummaryLineDefinitions()) {
            const auto text = line.text(*stay);
            if (!text.isEmpty())
                lines << Language::text(line.caption) + u' ' + text;
        }
        notesLabel->setText(lines.join(u'\n').trimmed());
    }

private:
    ElidedLabel *const notesLabel;
};

QPushButton *createButtonWithShortcut(const char *text, const QKeySequence &keys)
{
    auto *button = new QPushButton;
    setText(button, text);
    bindShortcut(button, keys);
    return button;
}

// Saves the guests of a room, and checks them in unless they are already in the house. First merges the user's edits
// with the server's current stay. `block` is the id of the reservation's block to which the room belongs.
void mergeEditsAndCheckIn(const FMasterDto &stay, const FMasterDto &loaded, const QString &block,
                          const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    if (stay.isNew())
        return StayDesk::saveGuestsAndCheckIn(stay, loaded, block, saved, failed);
    const auto send = [=](const FMasterDto &merged, const FMasterDto &current, const Callback<Fault> &sendFailed) {
        StayDesk::saveGuestsAndCheckIn(merged, current, block, saved, sendFailed);
    };
    const auto &declined = failed; // the user may decide not to save
    mergeAndSendEdits(stay, loaded, {UserManager::sessionContext(), send}, failed, declined);
}

constexpr bool hasStepTitles = false; // the user clicks the summaries instead

} // namespace

MasterQuickClient::MasterQuickClient()
    : dgDetail(new Grid({{"rmno", "simple_m_house", 53}, // the list of rooms
                         {"rmtype", "clazz", 47},
                         {"name", "name", 102},
                         {.field = "dep", .title = "quick_until", .width = 54, .format = DateUtils::MM_DD},
                         {"stayDays", "res_day_num", 58},
                         {.title = "house_price", .width = 61, .text = createCompactAmountFormatter("realRate")},
                         {.title = "payed", .width = 63, .text = createCompactAmountFormatter("pay")}}))
    , title(new QLabel)
    , noticeLabel(new QLabel)
    , stepSummaryBar(new QWidget)
    , steps(new StepContainer(this, hasStepTitles))
    , guestStep(new MasterQuickClieckStepContainer2(shownRoomStay)) // all guests of the room
    , depositStep(new AdvanceReceipt(shownGuest))                   // the guest who is selected in the guest step
    , preBtn(createButtonWithShortcut("back_one", Qt::ALT | Qt::Key_PageUp))
    , nextBtn(createButtonWithShortcut("go_one", Qt::ALT | Qt::Key_PageDown))
    , okBtn(createButtonWithShortcut("save", Qt::ALT | Qt::Key_S))
    , cxlBtn(createButtonWithShortcut("cancelLabel", {})) // discards the edits
    , openMasterBtn(createButtonWithShortcut("front_query_open", Qt::ALT | Qt::Key_O))
    , doorCardsButton(createButtonWithShortcut("door_card", Qt::ALT | Qt::Key_F12))
    , printBtn(createButtonWithShortcut("settings_scene_stay" /* "Registration form" */, Qt::ALT | Qt::Key_P))
    , closeBtn(createButtonWithShortcut("close_label", {}))
{
    setRefreshButtonEnabled(true);
    setDefaultButton(okBtn);
    guestStep->stepName = GuestStepName;
    guestStep->createSwitchToRoomOfScannedGuest = [this](const ScannedGuest &document, const QString &stayIdAtScan) {
        return createSwitchToRoomOfScannedGuest(document, stayIdAtScan);
    };
    guestStep->isSaving = [this] { return !activeSave.expired(); };
    depositStep->stepName = DepositStepName;
    steps->setSteps({guestStep, depositStep});
    createStepSummaryPanels();
    createLayout();
    connectRoomList();
    connectButtons();
    connectSteps();
    connectStays();
    steps->setSelected(GuestStepName);
    shownRoomStay.replaceRecord({}); // no room yet
}

void MasterQuickClient::createLayout()
{
    setStyleClass(title, "title");
    setStyleClass(noticeLabel, "good");
    preBtn->setIcon(icon("up"));
    nextBtn->setIcon(icon("down"));
    for (const auto *step : steps->stepContent())
        step->layout()->setContentsMargins(0, Theme::size(Theme::Gap), 0, 0);
    // Right to left, so that Tab moves from the form to Save.
    Row buttons{noMargin, okBtn, cxlBtn, openMasterBtn, doorCardsButton, printBtn, stretch};
    buttons->setDirection(QBoxLayout::RightToLeft);
    Row navigationButtons{noMargin, preBtn, nextBtn, stretch, closeBtn}; // this row has enough space for Close
    dgDetail->setFixedWidth(Theme::size(441));
    Column{
        {Row{noMargin,
             Column{noMargin, {dgDetail, 1}, navigationButtons},
             {Column{
                  noMargin, Row{noMargin, title, noticeLabel, stretch, guestStep->scanmodeBtnBar}, {steps, 1}, buttons},
              1}},
         1},
        stepSummaryBar}
        .attachTo(this);
}

void MasterQuickClient::connectRoomList()
{
    dgDetail->setRowColourFunction([](const QVariant &line, const QColor &plain) {
        // Unlike hasCheckedInGuests(), also counts a placeholder for an unknown name.
        const bool isCheckedIn = value(line, "sta") == StaySta::IN_HOUSE && !value(line, "name").toString().isEmpty();
        return isCheckedIn ? Theme::colour(Theme::GreenPale) : plain;
    });
    connect(dgDetail, &Grid::rowSelectionChanged, this, [this] {
        const auto row = dgDetail->selectedItem();
        const int roomIndex = int(dgDetail->rows().indexOf(row)); // the rows are in the order of resrvDetailList
        if (row.isValid())
            saveOrDiscardEditsThenShowRoom(roomIndex);
    });
    connect(dgDetail, &Grid::rowActivated, this, [this] { steps->restoreStepFocus(Qt::TabFocusReason); });
}

void MasterQuickClient::connectButtons()
{
    allowRepeatedClicks(preBtn);
    allowRepeatedClicks(nextBtn);
    connect(preBtn, &QPushButton::clicked, this, [this] { saveOrDiscardEditsThenShowRoom(shownRoomIndex() - 1); });
    connect(nextBtn, &QPushButton::clicked, this, [this] { saveOrDiscardEditsThenShowRoom(shownRoomIndex() + 1); });
    const auto saveThenShowNextRoom = [this] { save([this] { showNextRoom(); }); };
    connect(okBtn, &QPushButton::clicked, this, [this, saveThenShowNextRoom] {
        FieldTable::finishEdits(this, {this, saveThenShowNextRoom});
    });
    connect(cxlBtn, &QPushButton::clicked, this, &MasterQuickClient::discardEditsAndOpenDeposit);
    connect(openMasterBtn, &QPushButton::clicked, this, &MasterQuickClient::openShownStay);
    connect(doorCardsButton, &QPushButton::clicked, this, [this] {
        QList<Num> ids;
        for (const auto &line : std::as_const(resrvDetailList))
            ids << line.id;
        DoorCardMake::openForStays(ids);
    });
    connect(printBtn, &QPushButton::clicked, this, [this] {
        // Without a guest, there is nothing to print. The call then only tells the user that they have no permission.
        const bool hasShownGuest = shownRoomIndex() >= 0;
        const bool isPermissionMissing = !UserManager::hasRights("bill!fo");
        if (hasShownGuest || isPermissionMissing)
            printCurrentRegistrationForm(*shownGuest, shownGuest.loadedRecord());
    });
    connect(closeBtn, &QPushButton::clicked, this, [this] {
        confirmLeave({contextWhileOpen(), [this] { container()->pop(); }});
    });
}

void MasterQuickClient::connectSteps()
{
    bindShortcut(this, Qt::ALT | Qt::Key_2, [this] { steps->showAndFocusStep(GuestStepName); });
    bindShortcut(this, Qt::ALT | Qt::Key_4, [this] { steps->showAndFocusStep(DepositStepName); });
    bindShortcut(this, Qt::ALT | Qt::Key_A,
                 [this] { steps->showStepAndRun(GuestStepName, [this] { guestStep->validateAndAddAnotherGuest(); }); });
    connect(steps, &StepContainer::currentStepChanged, this, &MasterQuickClient::handleStepChanged);
    // After a scan, focuses Save, so that Enter saves the guest. The next document can be scanned without a
    // focused field.
    connect(guestStep, &MasterQuickClieckStepContainer2::guestNameComesFromDocument, okBtn,
            [this] { okBtn->setFocus(); });
}

void MasterQuickClient::handleStepChanged(const QString &stepName)
{
    const bool isGuestStep = stepName == GuestStepName;
    for (auto *widget : std::initializer_list<QWidget *>{okBtn, cxlBtn, guestStep->scanmodeBtnBar})
        widget->setVisible(isGuestStep);
    setDefaultButton(isGuestStep ? okBtn : nullptr);
    showTitle();
    if (stepName == DepositStepName)
        offerReservationDepositTransfer();
}

void MasterQuickClient::connectStays()
{
    connect(&shownRoomStay, &ShownStay::mergeWithServerVersionRequested, this,
            &MasterQuickClient::mergeWithServerVersion);
    connect(&shownRoomStay, &ShownStay::recordReplaced, this, &MasterQuickClient::handleStayReplaced);
    connect(&shownGuest, &ShownStay::recordReplaced, depositStep, &AdvanceReceipt::setPageValues);
    connect(&shownGuest, &ShownStay::folioChanged, this, &MasterQuickClient::reloadRoomList);
    connect(&shownGuest, &ShownStay::statusMessageRequested, noticeLabel, &QLabel::setText);
}

void MasterQuickClient::mergeWithServerVersion(const FMasterDto &current, const Fault &failedSave)
{
    const auto merged = StayDesk::mergeUserEdits(current, *shownRoomStay, shownRoomStay.loadedRecord(),
                                                 mergePreferenceAfterFailedSave(failedSave));
    const int guestIndex = guestStep->shownGuestOrBlockIndex(merged);
    shownRoomStay.replaceRecord(merged, current); // from now on, edits are found by a comparison with `current`
    guestStep->showGuestOrBlockAtIndex(guestIndex);
}

void MasterQuickClient::handleStayReplaced()
{
    // If the main guest was removed, the next guest has become the main guest, so the stay of this room has another id.
    const auto &savedStay = shownRoomStay.loadedRecord();
    for (auto &line : resrvDetailList) {
        if (line.rmno.isEmpty() || line.rmno != savedStay.masterBase.rmno)
            continue;
        line.id = savedStay.masterBase.id;
        line.name = savedStay.masterGuest.name;
    }
    showRoomList(resrvDetailList);
    guestStep->setPageValues();
    setText(okBtn, shownRoomStay->masterBase.sta == StaySta::RESERVED ? "check_in" : "save");
    showGuestSummaryAndDeposit(guestStep->selectedGuest());
    shownRoomStay.fetchNotes();
}

// Creates the bar at the bottom, which summarises the shown guest's stay in five short panels.
void MasterQuickClient::createStepSummaryPanels()
{
    struct Summary
    {
        QLatin1String stepName;
        const char *caption;
        StepSummaryPanel *panel;
        int stretchFactor;
    };
    constexpr bool showsTotalsSideBySide = true;
    const Summary stepSummaries[] = {
        {QLatin1String("ms1"), "live_info_1", createRoomSummary(shownGuest, SummaryLength::Brief), 205},
        {GuestStepName, "live_user_info_2", new StayFieldSummary(shownGuest, guestSummaryLineDefinitions()), 223},
        {QLatin1String("ms3"), "market_sale_3", createRateSummary(shownGuest, SummaryLength::Brief), 175},
        {DepositStepName, "advance_info_4", new StepReciveMoney(shownGuest, showsTotalsSideBySide), 220},
        {QLatin1String("ms5"), "other_info_5", new GuestNotes(shownGuest), 133}};
    Row overview{noMargin};
    for (const auto &[name, caption, panel, stretchFactor] : stepSummaries) {
        panel->stepName = name;
        panel->setTitleKey(caption);
        steps->addSummaryPanel(panel);
        overview->addWidget(panel, stretchFactor);
        for (const auto signal : {&ShownStay::recordReplaced, &ShownStay::recordChanged})
            connect(&shownGuest, signal, panel, &StepSummaryPanel::setPageValues);
    }
    overview.attachTo(stepSummaryBar);
}

void MasterQuickClient::dealWithData(const QVariant &data)
{
    const bool containsRooms = data.metaType() == QMetaType::fromType<QList<ResrvListDto>>();
    if (!containsRooms)
        return; // the screen keeps the rooms that it already shows
    // If the user comes back with the same rooms, the screen keeps its state. opened() then shows the next room to
    // check in.
    const auto previousLines = resrvDetailList;
    resrvDetailList = data.value<QList<ResrvListDto>>();
    const bool areSameRooms =
        std::ranges::equal(resrvDetailList, previousLines, {}, &ResrvListDto::id, &ResrvListDto::id);
    if (areSameRooms)
        return;
    guestStep->bookersWithSeveralRooms = guestNamesWithSeveralRooms(resrvDetailList);
    stayIdShownBeforeScan = {};
    lastLoadedStayByRoom = {};
    shownRoomStay.replaceRecord({});
    reservationIdForDepositTransfer = {};
}

QVariant MasterQuickClient::returnHistroyData() { return QVariant::fromValue(resrvDetailList); }

void MasterQuickClient::opened()
{
    // The guest step sends these events: when it is opened, and when the shown guest has changed.
    EventLocator::listen(EventTypes::MASTER_QUICK_REFRESH_DETAIL_LIST, contextWhileOpen(),
                         [this] { reloadRoomList(); });
    EventLocator::listen(
        EventTypes::MASTER_QUICK_CURRENT_DTO_CHANGED, contextWhileOpen(),
        [this](const std::optional<FMasterDto> &shown) { showGuestSummaryAndDeposit(shown.value_or(FMasterDto())); });
    noticeLabel->clear();
    steps->setSelected(GuestStepName);
    showRoomList(resrvDetailList); // until the server has sent the current list
    const int shownIndex = std::max(0, shownRoomIndex()), nextIndex = nextRoomIndexToCheckIn(shownIndex);
    const bool areAllCheckedIn = nextIndex >= resrvDetailList.size();
    loadRoom(areAllCheckedIn ? shownIndex : nextIndex);
    reloadRoomList();
}

void MasterQuickClient::refresh()
{
    confirmLeave({contextWhileOpen(), [this] {
                      loadRoom(std::max(0, shownRoomIndex()));
                      reloadRoomList();
                  }});
}

void MasterQuickClient::reloadRoomList()
{
    QStringList ids;
    for (const auto &line : std::as_const(resrvDetailList))
        ids << line.id.toString();
    const auto showRooms = latestRoomListRequest([this](const QList<ResrvListDto> &lines) { showRoomList(lines); });
    const IgnoreFailuresScope backgroundCallScope;
    FMasterFacadeService::listDetailResrvListDtoForMasterQuick(ids, {contextWhileOpen(), showRooms});
}

void MasterQuickClient::showRoomList(const QList<ResrvListDto> &lines)
{
    resrvDetailList = lines;
    stepSummaryBar->setHidden(lines.isEmpty());
    steps->setEnabled(!lines.isEmpty());
    for (auto *button : {preBtn, nextBtn, okBtn, cxlBtn, openMasterBtn, doorCardsButton})
        setLocked(button, "empty", lines.isEmpty());
    if (lines.isEmpty())
        title->setText(Language::text("quick_pick_rooms"));
    const QSignalBlocker signalBlocker(dgDetail); // the user hasn't selected another room
    dgDetail->setRows(lines);
    const int shownIndex = shownRoomIndex();
    const bool isShownRoomInList = shownIndex >= 0;
    dgDetail->select(isShownRoomInList ? QVariant::fromValue(lines[shownIndex]) : QVariant());
}

int MasterQuickClient::roomIndexOfStay(Num stayId) const
{
    const auto foundRoom = std::ranges::find(resrvDetailList, stayId, &ResrvListDto::id);
    return foundRoom == resrvDetailList.end() ? -1 : int(foundRoom - resrvDetailList.begin());
}

int MasterQuickClient::nextRoomIndexToCheckIn(int firstIndex) const
{
    const auto nextRoom =
        std::find_if_not(resrvDetailList.begin() + firstIndex, resrvDetailList.end(), hasCheckedInGuests);
    return int(nextRoom - resrvDetailList.begin());
}

void MasterQuickClient::saveOrDiscardEditsThenShowRoom(int roomIndex)
{
    if (roomIndex == shownRoomIndex())
        return;
    if (roomIndex < 0 || roomIndex >= resrvDetailList.size()) {
        TheAlert::show(Language::text(roomIndex < 0 ? "yet_is_first" : "yet_is_last"));
        return;
    }
    const auto showOtherRoom = [this, roomIndex] {
        noticeLabel->clear(); // the notice was about the previous room
        stayIdShownBeforeScan = {};
        loadRoom(roomIndex);
    };
    confirmLeave({contextWhileOpen(), showOtherRoom});
    showRoomList(resrvDetailList); // keeps the current room selected until another one is loaded
}

QList<Num> MasterQuickClient::findStaysMissingDocument(const QString &status,
                                                       const std::function<bool(const MasterGuest &)> &matches) const
{
    const auto matchesWithoutDocument = [&](const MasterGuest &guest) {
        return guest.idNo.isEmpty() && matches(guest);
    };
    QList<Num> stayIds;
    for (const auto &line : std::as_const(resrvDetailList)) {
        if (line.sta != status)
            continue;
        FMasterDto stay;
        if (status == StaySta::RESERVED)
            stay.masterGuest.name = line.name; // only the name in the list is known
        else
            stay = lastLoadedStayByRoom.value(line.rmno); // empty if this screen hasn't shown the room yet
        if (hasGuestMatching(stay, matchesWithoutDocument))
            stayIds << line.id;
    }
    return stayIds;
}

// The rules are in the order of their priority: the first one that finds a room decides. If a rule finds several rooms,
// the document belongs to the shown one.
std::optional<Num> MasterQuickClient::findOtherRoomOfScannedGuest(const ScannedGuest &document,
                                                                  const QString &stayIdAtScan) const
{
    const FMasterDto &shownStay = *shownRoomStay;
    using Guest = const MasterGuest &;
    const auto hasSameIdNo = [&](Guest guest) { return !document.idNo.isEmpty() && guest.idNo == document.idNo; };
    const auto hasSameName = [&](Guest guest) { return GuestMatching::isSameGuest(guest, document); };
    const auto hasSimilarName = [&](Guest guest) { return GuestMatching::isPartialNameOf(guest, document); };
    const bool isNameInShownRoom = hasGuestMatching(shownStay, hasSameName);
    // No guest has checked in to the shown room, and the user hasn't begun to enter one.
    const bool isShownRoomAwaitingGuests =
        !shownRoomStay.hasUnsavedEdits() && !hasCheckedInGuests(resrvDetailList.value(shownRoomIndex()));
    const bool isAlreadyAssigned = hasGuestMatching(shownStay, hasSameIdNo);
    constexpr std::nullopt_t shownRoom = std::nullopt;
    // If guests have already arrived in the shown room, the one with this name must be the holder of the document.
    const bool isHolderInShownRoom = isAlreadyAssigned || (isNameInShownRoom && !isShownRoomAwaitingGuests);
    if (isHolderInShownRoom)
        return shownRoom;
    // First looks in the rooms that were already checked in. A guest's document may be scanned only after the save,
    // when the next room is already shown. That room may have a guest of the same name.
    auto stayIds = findStaysMissingDocument(StaySta::IN_HOUSE, hasSameName);
    if (stayIds.isEmpty()) {
        if (isNameInShownRoom)
            return shownRoom;
        stayIds = findStaysMissingDocument(StaySta::RESERVED, hasSameName);
    }
    // Similar names only count if no guest has arrived in the shown room. Otherwise, the person may be sharing
    // this room.
    const bool doSimilarNamesCount = isShownRoomAwaitingGuests && !hasGuestMatching(shownStay, hasSimilarName);
    if (stayIds.isEmpty() && doSimilarNamesCount)
        stayIds = findStaysMissingDocument(StaySta::IN_HOUSE, hasSimilarName) +
                  findStaysMissingDocument(StaySta::RESERVED, hasSimilarName);
    // If nobody has this name, the document belongs to the room that was shown during the scan.
    if (stayIds.isEmpty() && !stayIdAtScan.isEmpty())
        stayIds << stayIdAtScan.toDouble();
    const bool isRoomUnique = stayIds.size() == 1;
    if (!isRoomUnique || stayIds.first() == shownStay.masterBase.id)
        return shownRoom;
    return stayIds.first();
}

std::function<void()> MasterQuickClient::createSwitchToRoomOfScannedGuest(const ScannedGuest &document,
                                                                          const QString &stayIdAtScan)
{
    const auto stayInOtherRoom = findOtherRoomOfScannedGuest(document, stayIdAtScan);
    if (!stayInOtherRoom)
        return {};
    return [this, stayId = *stayInOtherRoom, document] { switchToRoomAndAssignDocument(stayId, document); };
}

void MasterQuickClient::switchToRoomAndAssignDocument(Num stayId, const ScannedGuest &document)
{
    // Keys wait until loadRoom() has shown the other room. `showRoom` passes the pause on to it. Copies of `showRoom`
    // may exist for longer, so they don't hold the pause itself, but share a pointer to it.
    const auto inputPauseForSwitch = std::make_shared<std::shared_ptr<void>>(TypeAhead::pauseInput(this));
    const auto showRoom = [this, stayId, document, inputPauseForSwitch] {
        const bool wasSwitchedByEarlierScan = stayIdShownBeforeScan > 0;
        if (!wasSwitchedByEarlierScan)
            stayIdShownBeforeScan = shownRoomStay->masterBase.id;
        inputPauseToken = std::exchange(*inputPauseForSwitch, nullptr);
        loadRoom(roomIndexOfStay(stayId),
                 {contextWhileOpen(), [this, document] { guestStep->assignDocument(document); }});
    };
    confirmLeave({contextWhileOpen(), showRoom});
}

void MasterQuickClient::loadRoom(int roomIndex, const Callback<> &proceed)
{
    const auto room = resrvDetailList.value(roomIndex);
    const bool isIndexValid = room.id > 0; // the list may be empty, or the room may have been removed from it
    if (!isIndexValid) {
        inputPauseToken.reset();
        return;
    }
    const auto showRoom = latestRoomRequest([this, proceed](const std::optional<FMasterDto> &stay) {
        // The input is paused until the end of this function, when the room is shown.
        const auto inputPause = std::exchange(inputPauseToken, nullptr);
        if (!stay) {
            TheAlert::show(Language::text("data_error")); // "The data isn't valid."
            return;
        }
        showStay(*stay);
        proceed();
    });
    const auto showFault = [this](const Fault &fault) {
        inputPauseToken.reset();
        MivoUtil::showFaultMessage(fault);
    };
    StayDesk::load(room.id, {contextWhileOpen(), showRoom}, {contextWhileOpen(), showFault});
}

void MasterQuickClient::showStay(const FMasterDto &stay)
{
    const auto &previousRoom = shownRoomStay->masterBase.rmno;
    lastLoadedStayByRoom[previousRoom] = shownRoomStay.loadedRecord();
    shownRoomStay.replaceRecord(stay);
    const bool hasGuestWhoCanPay = hasCheckedInGuests(resrvDetailList.value(shownRoomIndex()));
    if (!hasGuestWhoCanPay)
        steps->setSelected(GuestStepName);
    if (steps->selectedStepName() == GuestStepName) {
        guestStep->focusNameField();
    } else {
        steps->restoreStepFocus(Qt::TabFocusReason);
        TypeAhead::requireReading(this); // earlier keys were meant for the previous room
    }
}

void MasterQuickClient::showGuestSummaryAndDeposit(const FMasterDto &guest)
{
    const bool isSameGuest = shownGuest->localId() == guest.localId(); // a new guest has no other id yet
    if (isSameGuest)
        *shownGuest = guest; // unlike replaceRecord(), this doesn't clear the input in the deposit step
    else
        shownGuest.replaceRecord(guest);
    shownGuest.notifyRecordChanged();
    showTitle();
}

void MasterQuickClient::showTitle()
{
    auto text = shownGuest->roomAndGuestName();
    if (StayDesk::isReadOnly(*shownGuest))
        text += u' ' + Language::text("yet_delete"); // "Deleted"
    text = text.trimmed();
    const bool isDepositStep = steps->selectedStepName() == DepositStepName && !text.isEmpty();
    title->setText(isDepositStep ? Language::text("quick_deposit_of", text) : text);
}

void MasterQuickClient::confirmLeave(const Callback<> &proceed)
{
    const auto depositWarning = depositStep->enteredDepositNotTakenWarning();
    if (depositWarning.isEmpty())
        return finishScansThenAskToSave(proceed);
    TheAlert::confirm(depositWarning + u'\n' + Language::text("leave_anyway"),
                      {contextWhileOpen(), [this, proceed] { finishScansThenAskToSave(proceed); }});
}

void MasterQuickClient::finishScansThenAskToSave(const Callback<> &proceed)
{
    const auto askToSave =
        releaseAfter(TypeAhead::pauseInput(this), [this, proceed] { askToSaveUnsavedGuests(proceed); });
    // Documents that are still being read belong to this room.
    guestStep->runWhenScansDone({contextWhileOpen(), askToSave});
}

void MasterQuickClient::askToSaveUnsavedGuests(const Callback<> &proceed)
{
    guestStep->getPageValues(); // writes the fields into the stay
    if (!shownRoomStay.hasUnsavedEdits())
        return proceed();
    const auto saveThenProceed = [this, proceed] {
        save([this, proceed] {
            reloadRoomList(); // shows the names of the saved guests
            proceed();
        });
    };
    const auto handleAnswer = [saveThenProceed, proceed](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            saveThenProceed();
        else if (pressed == TheAlert::NO)
            proceed();
    };
    TheAlert::ask(Language::text("now_inlive_info_yet_modify_save"), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL,
                  {contextWhileOpen(), handleAnswer}, {.defaultButtonFlag = TheAlert::YES});
}

void MasterQuickClient::save(const std::function<void()> &then, MissingDocument missingDocument)
{
    if (Popup::isCoveredByModalPopup(this)) // the last edit has opened a question
        return;
    const auto inputPause = TypeAhead::pauseInput(this);
    activeSave = inputPause; // expires when the last step of the save has released `inputPause`
    const auto validate = latestSaveCheck(
        [this, then, missingDocument, inputPause] { validateGuests(then, missingDocument, inputPause); });
    guestStep->runSaveChecks({contextWhileOpen(), validate});
}

void MasterQuickClient::validateGuests(const std::function<void()> &then, MissingDocument missingDocument,
                                       const std::shared_ptr<void> &inputPause)
{
    guestStep->getPageValues(); // writes the fields into the stay
    const bool isCheckIn = shownRoomStay->masterBase.sta == StaySta::RESERVED;
    if (!isCheckIn && !shownRoomStay.hasUnsavedEdits()) {
        guestStep->focusNameField();
        const auto depositWarning = depositStep->enteredDepositNotTakenWarning();
        const auto nothingChanged = Language::text("no_find_any_modify");
        showToast(depositWarning.isEmpty() ? nothingChanged : depositWarning);
        return;
    }
    if (!guestStep->validate())
        return;
    // Without this question, the booker could be checked in by mistake, for example if a document wasn't read.
    const bool mustAsk = missingDocument == AskIfMissing && isBookerWithoutDocument();
    if (mustAsk) {
        // Begins the save again, because a document may have been scanned while the question was open.
        const auto saveConfirmed = releaseAfter(inputPause, [this, then] {
            // From now on, a scanned document only replaces the confirmed guest if the user agrees.
            guestStep->requireConfirmationToReplaceGuests();
            save(then, ConfirmedAsMissing);
        });
        TheAlert::confirmDefaultNo(Language::text("no_document_check_in", shownRoomStay->roomAndGuestName()),
                                   {contextWhileOpen(), saveConfirmed});
        return;
    }
    confirmAndSaveGuests(then, inputPause);
}

// Whether the form still contains the booker of a reservation, and no document of this person was scanned.
bool MasterQuickClient::isBookerWithoutDocument() const
{
    const FMasterDto &shownStay = *shownRoomStay;
    const bool isStillBooker = shownStay.masterBase.sta == StaySta::RESERVED &&
                               shownStay.masterGuest.name == shownRoomStay.loadedRecord().masterGuest.name;
    if (!isStillBooker)
        return false;
    // A known ID number may come from the booking instead of a document. The guest can then still be replaced.
    return shownStay.masterGuest.idNo.isEmpty() || guestStep->canReplaceMainGuestWithoutAsking();
}

void MasterQuickClient::confirmAndSaveGuests(const std::function<void()> &then, const std::shared_ptr<void> &inputPause)
{
    inputPauseToken.reset(); // `inputPause` replaces it
    const auto &loadedStay = shownRoomStay.loadedRecord();
    const auto &base = loadedStay.masterBase;
    const auto refusalReason = earlyCheckInRefusalReason(loadedStay);
    if (!refusalReason.isEmpty()) {
        TheAlert::show(Language::text(refusalReason));
        return;
    }
    const auto saveGuests = latestSaveCheck([this, then, inputPause] {
        inputPauseToken = inputPause;
        saveConfirmedGuests(then);
    });
    const Callback<> proceed{contextWhileOpen(), saveGuests};
    if (base.sta == StaySta::RESERVED)
        return confirmCheckInBeforeReservedDay(base.arr, proceed);
    // If the room was given to a guest without a name, this guest may have a reservation for another room.
    const bool hasReservation = base.rsvId.orZero() > 0;
    const bool isNamelessWalkIn = !hasReservation && loadedStay.masterGuest.name.isEmpty();
    if (!isNamelessWalkIn)
        return proceed();
    const auto restoreNamelessRoom = [this] {
        shownRoomStay.replaceRecord(shownRoomStay.loadedRecord());
        NamelessRooms::showMissingGuestNameNotice(*shownRoomStay);
    };
    confirmWalkInDespiteReservation(*shownRoomStay, proceed, {contextWhileOpen(), restoreNamelessRoom});
}

void MasterQuickClient::saveConfirmedGuests(const std::function<void()> &then)
{
    MasterUtil::prepareData(*shownRoomStay);
    setSaving(true);
    auto previousVersion = shownRoomStay.loadedRecord();
    const bool isCheckIn = previousVersion.masterBase.sta == StaySta::RESERVED;
    if (isCheckIn) {
        const FMasterDto noPreviousVersion;
        previousVersion = noPreviousVersion; // makes StaySave run the tasks that follow the check-in of a new stay
        // The deposits come after the last room. If this field differed, StaySave would request the deposit now.
        previousVersion.masterBase.extraFlag = shownRoomStay->masterBase.extraFlag;
    }
    auto *save = new StaySave(*shownRoomStay, previousVersion);
    save->followUp.omitsNightPriceWarning = true;
    save->followUp.isPartOfBatch = resrvDetailList.size() > 1;
    save->followUp.scannedGuestsByIdNo = guestStep->scannedGuestsByIdNo();
    const auto block = resrvDetailList.value(shownRoomIndex()).masterRsvSrcId;
    save->sendRequest = [stay = *shownRoomStay, loaded = shownRoomStay.loadedRecord(),
                         block](const Callback<FMasterDto> &saved, const Callback<Fault> &failed) {
        mergeEditsAndCheckIn(stay, loaded, block, saved, failed);
    };
    save->followUp.applyGuestChangeToForm = {
        this, [this](Num id, const auto &change) { shownRoomStay.applyServerChange(id, change); }};
    connectSave(save, then);
    save->start();
}

void MasterQuickClient::connectSave(StaySave *save, const std::function<void()> &then)
{
    const auto isShown = shownRoomStay.makeStillShownCheck(this);
    const auto handleNotSaved = [this] {
        setSaving(false);
        inputPauseToken.reset();
    };
    connect(save, &StaySave::dirtyRoomDeclined, this, handleNotSaved);
    connect(save, &StaySave::failed, this, [this, handleNotSaved, isShown](const Fault &fault) {
        handleNotSaved();
        reloadRoomList(); // another user may have changed the room
        const Callback<FMasterDto> noFurtherAction;
        // The user may have kept a colleague's value instead of their own. The form then has to show it.
        if (fault.isUserInformed && isShown())
            shownRoomStay.fetchAndMerge(noFurtherAction, fault);
    });
    const auto idBeforeSave = shownRoomStay->masterBase.id;
    const bool wasReserved = shownRoomStay.loadedRecord().masterBase.sta == StaySta::RESERVED;
    connect(save, &StaySave::saved, this, [this, idBeforeSave, wasReserved, then, isShown](const FMasterDto &answer) {
        setSaving(false);
        guestStep->handleSaved(answer);
        if (!isShown())
            return;
        if (wasReserved) // offerReservationDepositTransfer() checks whether it really has a deposit
            reservationIdForDepositTransfer = answer.masterBase.rsvId;
        showSavedStay(answer, idBeforeSave);
        then();
    });
}

void MasterQuickClient::showSavedStay(const FMasterDto &savedStay, Num previousId)
{
    const int index = roomIndexOfStay(previousId);
    const bool isInList = index >= 0; // the list may have been reloaded meanwhile
    if (isInList) {
        auto &line = resrvDetailList[index];
        line.id = savedStay.masterBase.id;
        line.sta = savedStay.masterBase.sta;
        line.name = savedStay.masterGuest.name;
    }
    shownRoomStay.replaceRecord(savedStay);
    noticeLabel->setText(Language::text("stay_checked_in", shownRoomStay->roomAndGuestName()));
}

void MasterQuickClient::setSaving(bool isOn)
{
    // Moves the focus first, because a disabled button would pass it to another one, which the next Enter would
    // press.
    for (auto *button : {okBtn, cxlBtn}) {
        if (isOn && button->hasFocus())
            steps->restoreStepFocus(Qt::PopupFocusReason);
        setLocked(button, "saving", isOn);
    }
}

void MasterQuickClient::showNextRoom()
{
    // If a scanned document has switched to this room, returns to the room that was shown before.
    const int roomIndexBeforeScan = roomIndexOfStay(stayIdShownBeforeScan);
    stayIdShownBeforeScan = {};
    const bool wasSwitchedByScan = roomIndexBeforeScan >= 0;
    const int firstIndex = wasSwitchedByScan ? roomIndexBeforeScan : shownRoomIndex() + 1;
    const int nextIndex = nextRoomIndexToCheckIn(firstIndex);
    const bool areAllCheckedIn = nextIndex >= resrvDetailList.size();
    if (areAllCheckedIn)
        steps->setSelected(DepositStepName);
    // Deposits start with the first room whose guests have arrived.
    const auto firstArrivedRoom = std::find_if(resrvDetailList.cbegin(), resrvDetailList.cend(), hasCheckedInGuests);
    loadRoom(areAllCheckedIn ? int(firstArrivedRoom - resrvDetailList.cbegin()) : nextIndex);
    reloadRoomList();
}

void MasterQuickClient::discardEditsAndOpenDeposit()
{
    latestSaveCheck.discardPending();
    shownRoomStay.replaceRecord(shownRoomStay.loadedRecord());
    steps->setSelected(DepositStepName);
    reloadRoomList();
}

void MasterQuickClient::offerReservationDepositTransfer()
{
    const auto id = std::exchange(reservationIdForDepositTransfer, {}); // offers the transfer only once
    const bool hasReservation = id > 0;
    if (!hasReservation)
        return;
    // "There is still money on the reservation. Transfer it to one of its rooms?"
    constexpr auto questionKey = "vad_if_together";
    const auto offerTransfer = [this](const std::optional<FMasterDto> &reservation) {
        if (reservation)
            transferDepositAfterCheckIn(*reservation, questionKey,
                                        {contextWhileOpen(), [this] { Q_EMIT shownGuest.folioChanged(); }});
    };
    StayDesk::load(id, {contextWhileOpen(), offerTransfer}, createFaultMessageCallback(contextWhileOpen()));
}

void MasterQuickClient::openShownStay()
{
    // A new co-guest has no stay yet. The main guest's stay is opened instead.
    const auto &stayToOpen = shownGuest->isNew() ? *shownRoomStay : *shownGuest;
    const auto id = stayToOpen.masterBase.id;
    const auto openStayScreen = [this, id] {
        container()->pop();
        openStay(id, StayScreenChoice::CheckIn);
    };
    if (id > 0)
        confirmLeave({contextWhileOpen(), openStayScreen});
}
