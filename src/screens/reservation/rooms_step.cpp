#include "screens/reservation/rooms_step.h"

#include "app/open_stay.h"
#include "app/records/action_views.h"
#include "app/rights.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/guest/name_split.h"
#include "hotel/reservation/blocks.h"
#include "hotel/reservation/rooms.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "remote/call_context.h"
#include "remote/service.h"
#include "screens/reservation/booker_and_guest_names.h"
#include "screens/reservation/reservation_actions.h"
#include "screens/stay/lists/arrange_rooms.h"
#include "screens/stay/saving/stay_merge.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"
#include "ui/tiles/tile.h"

#include <QLabel>
#include <QLineEdit>
#include <QScrollArea>

namespace {

// Whether the room is still reserved. Only then can the user edit its number and name.
bool isReservedRoom(const QVariant &room) { return value(room, "sta").toString() == StaySta::RESERVED; }

QWidget *createRoomNumberEditor(QWidget *parent, const QVariant &room)
{
    return isReservedRoom(room) ? createAvailableRoomNumberEditor(parent, room) : nullptr;
}

QWidget *createGuestNameEditor(QWidget *parent, const QVariant &room)
{
    return isReservedRoom(room) ? new QLineEdit(parent) : nullptr;
}

// Returns the message for a user who was typing into the row of a room while a colleague changed this room. If `room`
// is invalid, the colleague has removed it from the reservation.
QString roomChangedMeanwhileMessage(const QVariant &room)
{
    const auto field = [&room](const char *name) { return value(room, name).toString(); };
    if (!room.isValid())
        return Language::text("stay_gone");
    if (!isReservedRoom(room))
        return FrontDesk::noLongerExpectedMessage(field("name"), field("sta"));
    return Language::text("room_given_meanwhile", field("rmno").isEmpty() ? field("rmtype") : field("rmno"),
                          field("name"));
}

constexpr int roomNumberColumn = 1, guestNameColumn = 2; // in createRoomsGrid()

// A block is a number of rooms with the same type, dates and price.
Grid *createBlocksGrid()
{
    return new Grid({{"rmtype", "room_type", 90},
                     {"rmnumDisplay", "res_rowhouse_num" /* "Res./assigned" */, 130},
                     {"arr", "arr_gridColumn_vy_rowhouse_list", 110},
                     {"dep", "dep_gridColumn_vy_rowhouse_list", 110},
                     {"realRate", "house_price", 90}});
}

Grid *createRoomsGrid()
{
    auto *grid = new Grid({{"rmtype", "resrv_line_rmtype", 56},
                           {.field = "rmno", .title = "room_no", .width = 73, .createEditor = createRoomNumberEditor},
                           {.field = "name",
                            .title = "name",
                            .width = 102,
                            .createEditor = createGuestNameEditor,
                            .acceptsInputMethod = true},
                           {.field = "sta", .title = "status", .width = 76, .text = FrontDesk::stayStatusText},
                           {.field = "arr", .title = "arr_gridColumn_vy_rowhouse_list", .width = 58, .format = "MM-DD"},
                           {.field = "dep", .title = "dep_gridColumn_vy_rowhouse_list", .width = 80, .format = "MM-DD"},
                           {"realRate", "house_price", 70}});
    grid->setRowIdentity("line"); // the room's id changes when the room gets its first guest or number
    grid->isCellToFillFunction = [](const QVariant &room, const QByteArray &field) {
        if (!isReservedRoom(room))
            return false;
        const bool hasOwnGuest = value(room, "isNamed").toBool(); // otherwise, the list shows the booker's name
        if (field == "name")
            return !hasOwnGuest;
        return field == "rmno" && value(room, "rmno").toString().isEmpty();
    };
    return grid;
}

Grid *createFreeRoomsGrid()
{
    auto *grid = new Grid(
        {{"code", "room_no", 74}, {.field = "flag", .title = "status", .width = 56, .text = SuggestLists::roomState}});
    grid->setRowIdentity("code");
    grid->setFixedWidth(Theme::size(142));
    return grid;
}

bool hasDigit(const QString &text)
{
    return std::ranges::any_of(text, [](QChar c) { return c.isDigit(); });
}

bool hasLetter(const QString &text)
{
    return std::ranges::any_of(text, [](QChar c) { return c.isLetter(); });
}

// Saves the name that the user has typed for a room. The functions run in the order in which they are declared. `guest`
// is the record with the new name, `formerGuest` the server's version.
struct GuestNameSave
{
    // `current` is the server's version of the stay, or null if a colleague has removed it.
    void renameIfUnchanged(const std::optional<FMasterDto> &current) const;
    void renameGuest(const FMasterDto &formerGuest) const;
    void rejectIfRoomNumber(const FMasterDto &guest, const FMasterDto &formerGuest) const;
    void fetchLatinName(const FMasterDto &guest, const FMasterDto &formerGuest) const;
    void sendGuest(const FMasterDto &guest, const FMasterDto &formerGuest) const;

    RoomLine room;
    QString previousName;
    QStringList bookersOfSeveralRooms;
    // These aren't called if the user has left the step. It loads the rooms again when it is opened.
    Callback<> reloadRooms, rejectNumber, updateReservation;
    Callback<Fault> failed;
    // Each copy of this object holds this token. Keys and clicks wait until the last copy is gone.
    std::shared_ptr<void> inputPause;
    QObject *login = UserManager::sessionContext();
};

void GuestNameSave::renameIfUnchanged(const std::optional<FMasterDto> &current) const
{
    if (!current) {
        TheAlert::show(Language::text("stay_gone"));
        return reloadRooms();
    }
    const auto &currentName = current->masterGuest.name;
    const auto &sta = current->masterBase.sta;
    if (sta != StaySta::RESERVED) {
        TheAlert::show(FrontDesk::noLongerExpectedMessage(currentName, sta));
        return reloadRooms();
    }
    const bool hasColleagueEnteredOtherName = currentName != previousName && currentName != room.name;
    if (!hasColleagueEnteredOtherName)
        return renameGuest(*current);
    const auto overwriteName = [save = *this, formerGuest = *current] { save.renameGuest(formerGuest); };
    confirmOverwritingServerChanges(u'\n' + currentName, {login, overwriteName}, {login, reloadRooms});
}

void GuestNameSave::renameGuest(const FMasterDto &formerGuest) const
{
    auto renamedGuest = formerGuest;
    renamedGuest.masterGuest.name = room.name;
    // Someone who has booked several rooms stays in one of them at most. So the new name belongs to another person.
    const bool wasNameOfBooker = bookersOfSeveralRooms.contains(formerGuest.masterGuest.name);
    if (wasNameOfBooker) {
        GuestMatching::clearReplacedGuestAndSetDefaults(renamedGuest, formerGuest);
        return rejectIfRoomNumber(renamedGuest, formerGuest);
    }
    const auto checkName = [save = *this, formerGuest](const FMasterDto &guest) {
        save.rejectIfRoomNumber(guest, formerGuest);
    };
    BookerAndGuestNameFields::askIfGuestWasReplaced(renamedGuest, formerGuest, {login, checkName},
                                                    {login, reloadRooms});
}

// Rejects a room number that was typed into the column for names.
void GuestNameSave::rejectIfRoomNumber(const FMasterDto &guest, const FMasterDto &formerGuest) const
{
    if (!hasDigit(room.name))
        return fetchLatinName(guest, formerGuest);
    const auto handleReply = [save = *this, guest, formerGuest](bool isRoom) {
        if (isRoom)
            save.rejectNumber();
        else
            save.fetchLatinName(guest, formerGuest);
    };
    // This request doesn't block the window by itself. The token does, so that the user can't log out before the name
    // is saved.
    SuggestLists::fetchWhetherRoomExists(room.name,
                                         {login, releaseAfter(Service::createWindowBlockingToken(), handleReply)});
}

void GuestNameSave::fetchLatinName(const FMasterDto &guest, const FMasterDto &formerGuest) const
{
    const auto addLatinName = [save = *this, guest, formerGuest](const QString &latin) {
        auto guestWithLatinName = guest;
        guestWithLatinName.masterGuest.name2 = latin;
        save.sendGuest(guestWithLatinName, formerGuest);
    };
    NameSplitUtil::fetchLatinName(guest.masterGuest.name,
                                  {login, releaseAfter(Service::createWindowBlockingToken(), addLatinName)});
}

void GuestNameSave::sendGuest(const FMasterDto &guest, const FMasterDto &formerGuest) const
{
    // The user can type on during the request. So these functions capture single members: a copy of this object would
    // contain `inputPause`.
    const auto saved = [updateReservation = updateReservation](const FMasterDto &) { updateReservation(); };
    const auto send = [login = login, block = room.masterRsvSrcId,
                       saved](const FMasterDto &merged, [[maybe_unused]] const FMasterDto &serverVersion,
                              const Callback<Fault> &sendFailed) {
        StayDesk::saveGuestsWithoutCheckIn(block, merged, {login, saved}, sendFailed);
    };
    const FMasterDto noServerVersion;
    const auto &declined = failed; // the user may decide not to save
    if (guest.isNew())
        send(guest, noServerVersion, failed);
    else // a colleague may have changed the stay while the program asked about the name
        mergeAndSendEdits(guest, formerGuest, {login, send}, failed, declined);
}

} // namespace

ResrvList::ResrvList(ShownStay &stay)
    : StayScreenStep(stay)
    // "Blocks", "Detail" and "Whole reservation", in the order of the enum View
    , allBtnBar(new SingleChoiceButtonBar({"arr_rel_det_acc[0]", "arr_rel_det_acc[1]", "resrv_whole"}))
    , dgSumery(createBlocksGrid())
    , dgDetail(createRoomsGrid())
    , freeRoomNumbersGrid(createFreeRoomsGrid())
    , roomCountLabel(new QLabel)
    , roomActions(new ContextActionList<SelectedRooms>(this, selectedRoomActions(), [this] { return selectedRooms(); }))
    , wholeReservationActions(new ContextActionList<SelectedRooms>(
          this, reservationActions(stay, [this] { Q_EMIT chargePostingRequested(); }),
          [this] { return selectedRooms(); }))
    , gridsContainer(new QWidget)
{
    // The board calls selectedRooms() at once, so all members in the initialiser list have to exist.
    constexpr int tilesPerRow = 6;
    reservationActionBoard = new ActionBoard(wholeReservationActions, tilesPerRow);
    reservationActionArea = makeScrollArea(reservationActionBoard, this);
    for (auto *list : {dgSumery, dgDetail, freeRoomNumbersGrid})
        list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    createLayout();
    connect(allBtnBar, &SingleChoiceButtonBar::changedByUser, this, &ResrvList::selectView);
    connect(dgSumery, &Grid::rowSelectionChanged, this, &ResrvList::handleRoomSelectionChanged);
    connectRoomsGrid();
    connectActions();
}

void ResrvList::createLayout()
{
    setStyleClass(roomCountLabel, "muted");
    auto *freeRoomsGridCaption = new QLabel;
    setText(freeRoomsGridCaption, "resrv_free_rooms");
    setStyleClass(freeRoomsGridCaption, "muted");
    constexpr int buttonsPerRow = 4;
    Column{
        noMargin,
        {Row{noMargin, {dgSumery, 1}, {dgDetail, 1}, Column{noMargin, freeRoomsGridCaption, {freeRoomNumbersGrid, 1}}},
         1},
        new ActionBar(roomActions, buttonsPerRow)}
        .attachTo(gridsContainer);
    Column{Row{allBtnBar, stretch, roomCountLabel}, {gridsContainer, 1}, {reservationActionArea, 1}}.attachTo(this);
    allBtnBar->setSelectedIndex(Rooms);
}

void ResrvList::selectView(int view)
{
    moveRoomNumberErrorToToast();
    // If the forms of the reservation's actions contain unsaved edits, their view stays selected until the user has
    // saved or discarded them.
    if (UnsavedChanges::find(reservationActionBoard))
        allBtnBar->setSelectedIndex(ReservationActions);
    const auto showView = [this, view] {
        allBtnBar->setSelectedIndex(view);
        showSelectedView();
    };
    UnsavedChanges::confirmLeave(reservationActionBoard, {this, showView});
}

void ResrvList::connectRoomsGrid()
{
    dgDetail->canEditRow = [this](const QVariant &room) { return canEditRoom(room); };
    connect(dgDetail, &Grid::rowSelectionChanged, this, &ResrvList::handleRoomSelectionChanged);
    connect(dgDetail, &Grid::edited, this, &ResrvList::saveEditedRoomField);
    connect(dgDetail, &Grid::rowActivated, this, [this](const QVariant &room) {
        const Num id = value(room, "id").toDouble();
        const bool hasStay = id > 0;
        if (hasStay)
            openStay(id, stay->isHistory() ? StayScreenChoice::ArchivedStay : StayScreenChoice::Automatic);
    });
}

// Called when the user begins to type. If the room can't be edited, tells the user why.
bool ResrvList::canEditRoom(const QVariant &room)
{
    const bool isWholeListReadOnly = StayDesk::isReadOnly(*stay); // see showSelectedView()
    if (isWholeListReadOnly)
        return true; // the list ignores the typed text anyway, and the user needs no message
    const auto sta = value(room, "sta").toString(); // empty if there is no current row
    const bool isExpected = sta.isEmpty() || sta == StaySta::RESERVED;
    if (isExpected)
        return UserManager::checkAuthAndAlert("resrv!fit!edit");
    showFieldHint(dgDetail, FrontDesk::noLongerExpectedMessage(value(room, "name").toString(), sta));
    return false;
}

void ResrvList::connectActions()
{
    roomActions->bindToSelection(freeRoomNumbersGrid, "resrv_arrange"); // a double click assigns the free room
    // Removes a typed room number that wasn't saved.
    connect(roomActions, &ActionList::actionFailed, this, &ResrvList::mergeReservationRoomsIntoGrid);
    // The user already gets a message about the failure, so the one about unassigned rooms isn't shown.
    connect(roomActions, &ActionList::finishedWithUnknownOutcome, this, [this] { pendingRoomAssignment = {}; });
    for (auto *list : {roomActions, wholeReservationActions})
        connect(list, &ActionList::actionFinished, this, &ResrvList::handleActionFinished);
}

void ResrvList::handleActionFinished(const QString &actionCaption)
{
    const bool wereNumbersSelectedByUser = actionCaption == u"resrv_arrange";       // "Assign room"
    const bool wereNumbersSelectedByServer = actionCaption == u"resrv_arrange_all"; // "Assign automatically"
    // The list still contains the rooms as they were before the action.
    if (wereNumbersSelectedByServer) {
        const auto selected = selectedRooms();
        const auto roomsWithoutNumber =
            selected.roomsWithStayStatus(StaySta::RESERVED).size() - selected.reservedRoomsWithNumber().size();
        pendingRoomAssignment = {int(roomsWithoutNumber), countUncancelledRooms(reservationRooms).withNumber};
    }
    // After the user has typed a number, the next room is already selected instead of the changed one.
    const bool areRoomsStillSelected = lastCellFilledByUser.line == NoLine && allBtnBar->selectedIndex() == Rooms;
    const bool wereNumbersAssigned = wereNumbersSelectedByUser || wereNumbersSelectedByServer;
    // Marks the lines of these rooms, so that each room stays in its line when the server's list arrives.
    if (wereNumbersAssigned && areRoomsStillSelected)
        for (const auto &line : dgDetail->selectionModel()->selectedRows()) {
            dgDetail->model()->setValue(line.row(), "isNumberPending", true);
            if (wereNumbersSelectedByUser) // each line has got one of these numbers
                dgDetail->model()->setValue(line.row(), "assignedNumbers", selectedRooms().numbersToAssign);
        }
    // The button of the action may be disabled now. Qt would then move the focus out of this step.
    focusSelectedView();
    Q_EMIT reservationChanged();
}

void ResrvList::opened()
{
    openRecordOnThisStepNextTime();
    showSelectedView();
    if (!reservationRooms.isEmpty())
        selectFirstEmptyCell();
    // The user may start to type before the rooms are loaded again. mergeReservationRoomsIntoGrid() then makes sure
    // that the text doesn't get into another cell.
    lastCellFilledByUser.line = StepJustOpened;
    reloadBlocksAndRooms();
    focusSelectedView();
}

void ResrvList::closed()
{
    moveRoomNumberErrorToToast();
    reservationActionBoard->closeTiles();
    StayScreenStep::closed();
}

void ResrvList::moveRoomNumberErrorToToast()
{
    moveFieldHintToToast(dgDetail);
    clearFieldError(dgDetail); // it must not block a save in another step
}

void ResrvList::showChangeLog()
{
    allBtnBar->setSelectedIndex(ReservationActions);
    showSelectedView();
    wholeReservationActions->run("log");
}

void ResrvList::focusSelectedView()
{
    auto *firstActionTile = reservationActionBoard->findTile("message");
    QWidget *const widgetToFocusByView[] = {dgSumery, dgDetail, firstActionTile}; // in the order of the enum View
    widgetToFocusByView[allBtnBar->selectedIndex()]->setFocus(Qt::OtherFocusReason);
}

void ResrvList::setPageValues()
{
    latestRoomsRequest.discardPending();
    latestBlocksRequest.discardPending();
    freeRoomsQueryKey.clear(); // the free rooms are fetched again
    // Clears the lists, so that the user doesn't mistake the rooms of the previous reservation for those of this one.
    if (shownReservationId != stay->masterBase.id) {
        shownReservationId = stay->masterBase.id;
        latestFreeRoomsRequest.discardPending();
        reservationRooms.clear();
        pendingRoomAssignment = {};
        lastCellFilledByUser = {};
        roomCountLabel->clear();
        for (auto *list : {dgSumery, dgDetail, freeRoomNumbersGrid})
            list->setRows({});
        allBtnBar->setSelectedIndex(Rooms);
        showSelectedView();
    }
    const bool isThisStepOpen = openFlag();
    if (isThisStepOpen)
        reloadBlocksAndRooms();
}

void ResrvList::reloadBlocksAndRooms()
{
    if (stay->isNew())
        return;
    const auto id = stay->masterBase.id;
    const auto &fetchBlocks = stay->isHistory() ? FMasterFacadeService::listSumeryResrvListDtoHistoryByAccnt
                                                : FMasterFacadeService::listSumeryResrvListDtoByAccnt;
    const auto &fetchRooms = stay->isHistory() ? FMasterFacadeService::listDetailResrvListDtoHistoryByAccnt
                                               : FMasterFacadeService::listDetailResrvListDtoByAccnt;
    fetchBlocks(id, {contextWhileOpen(),
                     latestBlocksRequest([this](const QList<ResrvListDto> &rows) { dgSumery->setRows(rows); })});
    const auto showRooms = latestRoomsRequest([this](const QList<ResrvListDto> &rows) { showReloadedRooms(rows); });
    // If the rooms can't be loaded, shows the previous ones again. This removes typed values that weren't saved.
    const auto showPreviousRooms = [this](const Fault &fault) {
        MivoUtil::showFaultMessage(fault);
        mergeReservationRoomsIntoGrid();
    };
    fetchRooms(id, {contextWhileOpen(), showRooms}, {contextWhileOpen(), showPreviousRooms});
}

void ResrvList::showReloadedRooms(const QList<ResrvListDto> &rooms)
{
    reservationRooms = rooms;
    freeRoomsQueryKey.clear(); // the free rooms may have changed, too, so they are fetched again
    const auto [totalRooms, assignedRooms] = countUncancelledRooms(reservationRooms);
    // Tells the user if the server had to assign numbers, but hasn't found one for each room.
    const auto before = std::exchange(pendingRoomAssignment, {});
    const int newlyAssigned = assignedRooms - before.roomsWithNumber;
    if (newlyAssigned < before.roomsWithoutNumber)
        TheAlert::show(Language::text("resrv_rooms_arranged", before.roomsWithoutNumber, std::max(0, newlyAssigned)));
    roomCountLabel->setText(Language::text("resrv_rooms_arranged", totalRooms, assignedRooms)); // "3 of 5 rooms ..."
    mergeReservationRoomsIntoGrid();
    handleRoomSelectionChanged();
}

// Selects the first empty cell, unless the user has selected a row or is already in an empty cell.
void ResrvList::selectFirstEmptyCell()
{
    if (!dgDetail->currentIndex().isValid()) {
        dgDetail->selectRow(0);
        dgDetail->setCurrentRowSelectedByUser(false); // but by the program
    }
    const bool isInEmptyCell = dgDetail->isCellForUserToFill(dgDetail->cellReceivingTypedText());
    if (!dgDetail->isCurrentRowSelectedByUser() && !isInEmptyCell)
        dgDetail->selectCellToFill();
    // Typed text only replaces a value in a row that the user has selected. A single room counts as selected, because
    // the user can't mean another one.
    const bool isOnlyRoom = reservationRooms.size() == 1;
    dgDetail->setCurrentRowSelectedByUser(isOnlyRoom);
}

void ResrvList::mergeReservationRoomsIntoGrid()
{
    const auto *model = dgDetail->model();
    // Remembers where the user is typing, because setRows() replaces all cells.
    const auto typingCell = dgDetail->cellReceivingTypedText();
    const bool hasTypingCell = typingCell.isValid();
    const bool wasTypingCellEmpty = hasTypingCell && dgDetail->isCellForUserToFill(typingCell);
    const int typingLine = hasTypingCell ? value(model->row(typingCell.row()), "line").toInt() : NoLine;
    dgDetail->setRows(mergeServerRoomsIntoLines(dgDetail->rows<RoomLine>(), reservationRooms, stay->masterGuest.name));
    const auto lastFilledCell = std::exchange(lastCellFilledByUser, {});
    if (hasTypingCell)
        correctTypingCellAfterMerge(typingLine, typingCell.column(), wasTypingCellEmpty, lastFilledCell);
    else
        selectFirstEmptyCell();
}

void ResrvList::correctTypingCellAfterMerge(int line, int column, bool wasEmpty, const FilledCell &lastFilledCell)
{
    const auto *model = dgDetail->model();
    const auto findCell = [model](int lineOfCell, int columnOfCell) {
        return model->index(model->findRowByKey(QString::number(lineOfCell)), columnOfCell);
    };
    const auto filledCell = findCell(lastFilledCell.line, lastFilledCell.column);
    const bool isFilledCellEmptyAgain = filledCell.isValid() && dgDetail->isCellForUserToFill(filledCell);
    if (isFilledCellEmptyAgain) { // the server has refused the value, so the user can type another one
        dgDetail->setCurrentIndex(filledCell);
        dgDetail->setCurrentRowSelectedByUser(false);
        return;
    }

    const auto typingCell = findCell(line, column);
    const bool wasFilledMeanwhile = wasEmpty && !dgDetail->isCellForUserToFill(typingCell);
    // After the user has filled a cell or opened this step, they may already be typing into the next cell.
    const bool hasStepJustOpened = lastFilledCell.line == StepJustOpened;
    const bool mayUserBeTyping = lastFilledCell.line != NoLine;
    if (wasFilledMeanwhile && mayUserBeTyping) {
        const auto room = typingCell.isValid() ? model->row(typingCell.row()) : QVariant();
        leaveCellFilledMeanwhile(room, hasStepJustOpened);
    }
}

// Called if the cell of the user isn't empty any more, for example because a colleague has filled it. Selects the next
// empty cell. If the user is typing, ignores the rest of the text, because it was meant for the previous cell.
void ResrvList::leaveCellFilledMeanwhile(const QVariant &room, bool hasStepJustOpened)
{
    const bool isUserTyping = !hasStepJustOpened || TypeAhead::isInputQueued();
    if (isUserTyping)
        TypeAhead::ignoreKeysUntilPause(roomChangedMeanwhileMessage(room));
    dgDetail->selectCellToFill();
}

void ResrvList::showSelectedView()
{
    const bool canEdit = !StayDesk::isReadOnly(*stay) && UserManager::hasRights("resrv!fit!edit");
    dgDetail->setEditTriggers(canEdit ? QAbstractItemView::DoubleClicked | QAbstractItemView::AnyKeyPressed
                                      : QAbstractItemView::NoEditTriggers);
    const int view = allBtnBar->selectedIndex();
    dgSumery->setVisible(view == Blocks);
    dgDetail->setVisible(view == Rooms);
    gridsContainer->setVisible(view != ReservationActions);
    reservationActionArea->setVisible(view == ReservationActions);
    handleRoomSelectionChanged();
}

SelectedRooms ResrvList::selectedRooms() const
{
    SelectedRooms selection;
    selection.reservation = stay.editedRecord();
    selection.hasUnsavedReservationEdits = stay.hasUnsavedEdits();
    selection.isArchived = stay->isHistory();
    // The user types room numbers into the list of rooms. Another view may be selected by now.
    const bool isSavingTypedNumber = roomNumberToAssign.has_value();
    if (isSavingTypedNumber || allBtnBar->selectedIndex() == Rooms) {
        selection.rooms = dgDetail->selectedItems<ResrvListDto>();
    } else {
        QSet<QString> selectedBlockIds;
        for (const auto &block : dgSumery->selectedItems<ResrvListDto>())
            selectedBlockIds.insert(block.masterRsvSrcId);
        for (const auto &room : reservationRooms)
            if (selectedBlockIds.contains(room.masterRsvSrcId))
                selection.rooms.append(room);
    }
    const int uncancelledCount = countUncancelledRooms(reservationRooms).uncancelledRooms;
    const auto selectedReservedCount = selection.roomsWithStayStatus(StaySta::RESERVED).size();
    selection.areAllRoomsSelectedAndReserved = selectedReservedCount == uncancelledCount;
    selection.cancelledRoomCountInReservation = int(reservationRooms.size()) - uncancelledCount;
    if (roomNumberToAssign)
        selection.numbersToAssign = {*roomNumberToAssign};
    else
        for (const auto &room : freeRoomNumbersGrid->selectedItems())
            selection.numbersToAssign.append(value(room, "code").toString());
    return selection;
}

void ResrvList::handleRoomSelectionChanged()
{
    fetchFreeRooms();
    roomActions->refresh();
    wholeReservationActions->refresh();
}

// Lists the free rooms that can be assigned to the selected room. If several rooms are selected, uses the first one
// that is still reserved.
void ResrvList::fetchFreeRooms()
{
    const auto reserved = selectedRooms().roomsWithStayStatus(StaySta::RESERVED);
    if (reserved.isEmpty() || !openFlag())
        return;
    const auto &room = reserved.first();
    const auto queryKey = room.rmtype + DateUtils::formatDate(room.arr) + DateUtils::formatDate(room.dep);
    if (queryKey == freeRoomsQueryKey) // these free rooms are already shown
        return;
    freeRoomsQueryKey = queryKey;
    freeRoomNumbersGrid->setRows({}); // the previous rooms are of another type or free on other days
    const IgnoreFailuresScope backgroundCallScope;
    FRoomFacadeService::listByRoomQuery(freeRoomsQuery(room),
                                        {contextWhileOpen(), latestFreeRoomsRequest([this](const QVariantList &free) {
                                             freeRoomNumbersGrid->setRows(free);
                                             roomActions->refresh();
                                         })});
}

void ResrvList::saveEditedRoomField(int row, const QByteArray &field)
{
    auto *model = dgDetail->model();
    auto line = toRecord<RoomLine>(model->row(row));
    // If the room has no stay yet, it has neither a number nor a name, and `previousLine` contains none.
    const auto listedRoom = std::ranges::find(reservationRooms, line.id, &ResrvListDto::id);
    const auto previousLine = listedRoom == reservationRooms.end() ? ResrvListDto() : *listedRoom;
    const bool isName = field == "name";
    const bool hadOwnGuest = line.isNamed;
    if (isName) {
        line.name = line.name.simplified();
        model->setValue(row, "name", line.name);
        model->setValue(row, "isNamed", !line.name.isEmpty());
        // The user has confirmed the shown name, so there is nothing to save. It may be the booker's, if the room only
        // has a number.
        if (line.name == previousLine.name)
            return;
    }
    // If the list is sorted, the edited row would move, so the sorting is removed.
    constexpr int noColumn = -1;
    dgDetail->horizontalHeader()->setSortIndicator(noColumn, Qt::AscendingOrder);
    const bool wasCellEmpty = isName ? !hadOwnGuest : previousLine.rmno.isEmpty();
    if (wasCellEmpty)
        lastCellFilledByUser = {line.line, isName ? guestNameColumn : roomNumberColumn};
    // The server creates a stay for the room when it gets its first number or name. If the reservation has unsaved
    // edits, this stay would get the previous type, dates and price.
    if (stay.hasUnsavedEdits()) {
        reloadBlocksAndRooms(); // removes the typed text
        TheAlert::showThen(Language::text("resrv_save_first"),
                           {contextWhileOpen(), [this](TheAlert::Button) { focusSelectedView(); }});
    } else if (isName) {
        saveGuestName(line, previousLine.name);
    } else {
        assignTypedRoomNumber(row, line.rmno, previousLine.rmno);
    }
}

void ResrvList::assignTypedRoomNumber(int row, const QString &number, const QString &previousNumber)
{
    auto *model = dgDetail->model();
    dgDetail->selectionModel()->select(model->index(row, 0),
                                       QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    // The action gets the new number from `roomNumberToAssign`. It asks the user before it replaces a number, so the
    // list shows the previous one until then.
    model->setValue(row, "rmno", previousNumber);
    roomNumberToAssign = number;
    const auto *assignRoom = "resrv_arrange", *unassignRoom = "resrv_unarrange";
    roomActions->run(number.isEmpty() ? unassignRoom : assignRoom);
    roomNumberToAssign.reset();
    roomActions->refresh();
    const bool isNumberReplaced = !previousNumber.isEmpty();
    if (!isNumberReplaced) // the action doesn't ask, so the new number is shown at once
        model->setValue(row, "rmno", number);
}

void ResrvList::saveGuestName(const RoomLine &room, const QString &previousName)
{
    // The user may leave this step before the name is saved. Callbacks with this owner aren't called then.
    auto *openStep = contextWhileOpen();
    const Callback<> reloadRooms{openStep, [this] { reloadBlocksAndRooms(); }};
    const auto showNumberErrorAndReload = [this, name = room.name] {
        // "Enter the guest's name."
        TypeAhead::ignoreKeysUntilPause(Language::text("simple_r_guestNotNull") + u'\n' + name);
        reloadBlocksAndRooms();
    };
    const Callback<> rejectNumber{openStep, showNumberErrorAndReload};
    const bool isNumber = hasDigit(room.name) && !hasLetter(room.name);
    if (isNumber)
        return rejectNumber();

    // The reservation itself may show the guest's name, too.
    const Callback<> updateReservation{openStep, [this] { stay.fetchAndMerge(); }};
    const auto showFaultAndReload = [reloadRooms](const Fault &fault) {
        MivoUtil::showFaultMessage(fault);
        reloadRooms();
    };
    const Callback<Fault> failed{UserManager::sessionContext(), showFaultAndReload};
    const GuestNameSave save{.room = room,
                             .previousName = previousName,
                             .bookersOfSeveralRooms = bookersOfSeveralRooms(room),
                             .reloadRooms = reloadRooms,
                             .rejectNumber = rejectNumber,
                             .updateReservation = updateReservation,
                             .failed = failed,
                             .inputPause = TypeAhead::pauseInput(this)};
    const bool hasStay = room.id > 0;
    if (hasStay) {
        const auto rename = [save](const std::optional<FMasterDto> &current) { save.renameIfUnchanged(current); };
        StayDesk::load(room.id, {UserManager::sessionContext(), rename}, failed);
        return;
    }
    // The room has no stay yet. A new one gets the dates and the price of the room's block.
    for (int i = 0; i < stay->rsvSrcList.size(); ++i) {
        const bool isBlockOfRoom = stay->rsvSrcList[i].id.toString() == room.masterRsvSrcId;
        if (isBlockOfRoom)
            save.renameGuest(createRoomStay(*stay, i));
    }
}

QStringList ResrvList::bookersOfSeveralRooms(const RoomLine &room)
{
    const auto &booker = stay->masterGuest.name;
    const bool hasStay = room.id > 0;
    // If the user only corrects a typing error in the booker's name, the room still belongs to the booker.
    const bool isBookerNameCorrected = hasStay && GuestMatching::differsByOneTypo(room.name, booker);
    if (isBookerNameCorrected)
        return guestNamesWithSeveralRooms(reservationRooms);
    auto bookers = guestNamesWithSeveralRooms(reservationRooms, booker);
    // A room without a guest of its own has only shown the booker's name.
    const bool hasSeveralRooms = countUncancelledRooms(reservationRooms).uncancelledRooms > 1;
    if (hasSeveralRooms && !room.isNamed)
        bookers << booker;
    return bookers;
}
