#include "screens/stay/lists/arrange_rooms.h"

#include "base/text/language.h"
#include "hotel/reservation/rooms.h"
#include "hotel/room/room.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"

#include <QPushButton>

namespace {

// Returns the name of the room's guest. If no name was entered yet, returns that of the reservation.
QVariant guestOrBookerName(const QVariantList &rows, const QVariant &room)
{
    const auto name = value(room, "name").toString();
    if (!name.isEmpty())
        return name;
    const auto blockId = value(room, "masterRsvSrcId").toString();
    const auto row = std::ranges::find(rows, blockId, StayLists::reservationBlockId);
    return row == rows.end() ? QString() : value(*row, "username");
}

// Fetches all rooms of the reservation blocks to which the rows belong. A block has rooms of one type for the same
// days.
void fetchRoomsOfBlocks(const QVariantList &rows, const Callback<QList<ResrvListDto>> &done)
{
    QStringList blocks;
    for (const auto &row : rows)
        blocks << StayLists::reservationBlockId(row);
    FMasterFacadeService::listDetailResrvListDtoByRsvSrcs(blocks, done);
}

} // namespace

QWidget *createAvailableRoomNumberEditor(QWidget *parent, const QVariant &room)
{
    const auto query = freeRoomsQuery(toRecord<ResrvListDto>(room));
    const auto fetchFreeRooms = [query](const SuggestedRecordsCallback &answer) {
        FRoomFacadeService::listByRoomQuery(query, answer);
    };
    // Every typed number counts as an existing room. Otherwise, Enter would replace an incomplete number by the first
    // room that begins with it.
    auto listDefinition = SuggestRmno;
    listDefinition.checkUnlistedCodeExists = [](const QString &, const Callback<bool> &answer) { answer(true); };
    auto *roomNumberInput = new SuggestDataInput(listDefinition, fetchFreeRooms, parent);
    roomNumberInput->holdsFocusUntilLoaded = true; // the row takes its room type from the loaded room
    return roomNumberInput;
}

void ArrangeRooms::openForReservations(const QVariantList &rows, const Callback<> &proceed)
{
    auto reservations = rows;
    reservations.removeIf([](const QVariant &row) { return !StayLists::canAssignRoomsToStay(row); });
    const auto handleRooms = [reservations, proceed](const QList<ResrvListDto> &rooms) {
        openWithRooms(reservations, rooms, proceed);
    };
    fetchRoomsOfBlocks(reservations, {UserManager::sessionContext(), handleRooms});
}

void ArrangeRooms::openWithRooms(const QVariantList &rows, const QList<ResrvListDto> &rooms, const Callback<> &proceed)
{
    const auto selected = StayLists::findSelectedReservedRooms(rows, rooms);
    if (!selected.rooms.isEmpty())
        (new ArrangeRooms(rows, selected.rooms))->open(proceed);
    if (selected.hasUnsupportedRow) // a row that is neither a reservation nor a guest
        TheAlert::show(Language::text("data_error"));
    else if (selected.rooms.isEmpty())
        TheAlert::show(Language::text("no_rowhouse_note")); // "No reservation needs a room."
}

ArrangeRooms::ArrangeRooms(const QVariantList &rows, const QList<ResrvListDto> &rooms)
    : AbstractWnd("resrv_arrange")
    , reservationRows(rows)
    , reservedRoomGrid(new Grid({{"rmtype", "room_type", 90},
                                 {.field = "rmno",
                                  .title = "room_no",
                                  .width = 150,
                                  .icon = [](const QVariant &) { return icon("down"); },
                                  .createEditor = createAvailableRoomNumberEditor},
                                 {.field = "name",
                                  .title = "name",
                                  .width = 150,
                                  .text = [rows](const QVariant &room) { return guestOrBookerName(rows, room); }},
                                 {"arr", "arr_date", 130},
                                 {"dep", "dep_date", 130}}))
{
    showRooms(rooms);
    reservedRoomGrid->setFixedSize(Theme::size(690), Theme::size(300));
    // finishEdits() waits until the number that the user has just typed is validated.
    auto *assignAutomaticallyButton = createPushButton("resrv_arrange_all", this, [this] {
        FieldTable::finishEdits(this, {this, &ArrangeRooms::assignRemainingRooms});
    });
    auto *saveButton = createPushButton("save", this, [this] {
        FieldTable::finishEdits(this, {this, &ArrangeRooms::saveRoomNumbers});
    });
    setStyleClass(saveButton, "primary");
    Column{reservedRoomGrid, Row{assignAutomaticallyButton, stretch, saveButton}}.attachTo(content());
}

void ArrangeRooms::showRooms(const QList<ResrvListDto> &rooms)
{
    loadedRooms = rooms;
    // Unassigned rooms have no id, so each gets a temporary one.
    for (int i = 0; i < loadedRooms.size(); ++i)
        if (loadedRooms[i].id.orZero() == 0)
            loadedRooms[i].id = -1 - i;
    reservedRoomGrid->setRows(loadedRooms);
}

void ArrangeRooms::showRoomsIfChanged(const QList<ResrvListDto> &serverRooms)
{
    const auto rooms = StayLists::findSelectedReservedRooms(reservationRows, serverRooms).rooms;
    // If a colleague has assigned or replaced a number, the numbers differ at some position.
    const auto hasSameNumber = [](const ResrvListDto &a, const ResrvListDto &b) { return a.rmno == b.rmno; };
    const bool areNumbersUnchanged = std::ranges::equal(rooms, loadedRooms, hasSameNumber);
    if (!areNumbersUnchanged)
        showRooms(rooms);
}

void ArrangeRooms::showFaultAndReload(const Fault &fault)
{
    const auto reload = [this] { fetchRoomsOfBlocks(reservationRows, {this, &ArrangeRooms::showRoomsIfChanged}); };
    showFaultOfChange(fault, {this, reload});
}

QList<ResrvListDto> ArrangeRooms::roomsWithEnteredNumber() const
{
    auto rooms = reservedRoomGrid->rows<ResrvListDto>();
    // Rooms without a number can be assigned later. An unchanged number isn't sent, because a colleague may have
    // replaced it meanwhile.
    rooms.removeIf([this](const ResrvListDto &room) {
        const auto loadedRoom = std::ranges::find(loadedRooms, room.id, &ResrvListDto::id); // always found
        return room.rmno.isEmpty() || room.rmno == loadedRoom->rmno;
    });
    return removeTemporaryRoomIds(rooms);
}

void ArrangeRooms::runIfRoomsAreUnchanged(const QList<ResrvListDto> &roomsToSend, const std::function<void()> &action)
{
    const auto hasColleagueChangedNumber = [=, this](const ResrvListDto &current) {
        const auto loaded = std::ranges::find(loadedRooms, current.id, &ResrvListDto::id);
        const auto toSend = std::ranges::find(roomsToSend, current.id, &ResrvListDto::id);
        // Rooms without an id aren't found, because `loadedRooms` has temporary ids for them. They can't replace a
        // colleague's number, because the server creates a new room for each.
        const bool isSentWithId = loaded != loadedRooms.end() && toSend != roomsToSend.end();
        if (!isSentWithId)
            return false;
        const bool isChanged = current.rmno != loaded->rmno;
        const bool hasColleagueChosenSameRoom = current.rmno == toSend->rmno;
        return isChanged && !hasColleagueChosenSameRoom;
    };
    const auto runOrRefuse = [=, this](const QList<ResrvListDto> &currentRooms) {
        if (std::ranges::none_of(currentRooms, hasColleagueChangedNumber))
            return action();
        showRoomsIfChanged(currentRooms);
        TheAlert::show(Language::text("rooms_changed_meanwhile"));
    };
    fetchRoomsOfBlocks(reservationRows, {this, runOrRefuse});
}

void ArrangeRooms::saveRoomNumbers()
{
    if (countUncancelledRooms(reservedRoomGrid->rows<ResrvListDto>()).withNumber == 0) {
        rejectField(reservedRoomGrid, "house_no_not_null");
        return;
    }
    const auto rooms = roomsWithEnteredNumber();
    if (rooms.isEmpty()) // the user hasn't changed anything
        return close();
    const auto saveAndClose = [=, this] { sendRoomNumbers(rooms, [this] { close(); }); };
    runIfRoomsAreUnchanged(rooms, saveAndClose);
}

void ArrangeRooms::sendRoomNumbers(const QList<ResrvListDto> &rooms, const std::function<void()> &proceed)
{
    const auto handleReply = [proceed](const QVariant &) { proceed(); };
    FMasterFacadeService::saveOrUpdateArrangedRooms(rooms, {this, handleReply},
                                                    {this, &ArrangeRooms::showFaultAndReload});
}

// Saves the room numbers that the user has entered, then lets the server assign numbers to the other rooms.
void ArrangeRooms::assignRemainingRooms()
{
    const auto enteredRooms = roomsWithEnteredNumber();
    auto unassignedRooms = removeTemporaryRoomIds(reservedRoomGrid->rows<ResrvListDto>());
    unassignedRooms.removeIf([](const ResrvListDto &room) { return !room.rmno.isEmpty(); });
    const auto assignOthers = [=, this] { letServerChooseNumbers(unassignedRooms); };
    const auto saveEnteredThenAssignOthers = [=, this] {
        if (enteredRooms.isEmpty())
            assignOthers();
        else
            sendRoomNumbers(enteredRooms, assignOthers);
    };
    runIfRoomsAreUnchanged(enteredRooms + unassignedRooms, saveEnteredThenAssignOthers);
}

void ArrangeRooms::letServerChooseNumbers(const QList<ResrvListDto> &rooms)
{
    const QString alwaysF("F"); // what the server does with this text isn't known
    const auto handleReply = [this](const QVariant &) { reportUnassignedCountAndClose(); };
    FMasterFacadeService::autoArrangeRooms(rooms, alwaysF, {this, handleReply},
                                           {this, &ArrangeRooms::showFaultAndReload});
}

void ArrangeRooms::reportUnassignedCountAndClose()
{
    const auto reportUnassignedCount = [rows = reservationRows](const QList<ResrvListDto> &rooms) {
        const auto selectedRooms = StayLists::findSelectedReservedRooms(rows, rooms).rooms;
        const auto [total, withNumber] = countUncancelledRooms(selectedRooms);
        if (withNumber < total)
            TheAlert::show(Language::text("resrv_rooms_arranged", total, withNumber));
    };
    // The callback belongs to the session, because this window is closed before the reply arrives.
    fetchRoomsOfBlocks(reservationRows, {UserManager::sessionContext(), reportUnassignedCount});
    close();
}
