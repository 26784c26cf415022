#pragma once

#include "hotel/reservation/rooms.h"
#include "screens/stay/record/stay_screen_step.h"

class ActionBoard;
class ActionList;
class SingleChoiceButtonBar;
class Grid;
class QLabel;
class QScrollArea;

// The step that lists the rooms of a reservation, with buttons for actions. The user types the room numbers and the
// guests' names into the list. A second list shows the free rooms of the selected room's type.
class ResrvList : public StayScreenStep
{
    Q_OBJECT

public:
    explicit ResrvList(ShownStay &stay);

    void opened() override;
    void closed() override;
    void setPageValues() override; // shows the rooms of the record
    void showChangeLog();

Q_SIGNALS:
    // An action has changed the reservation on the server, so it has to be loaded again.
    void reservationChanged();
    // The user wants to post a charge for the whole reservation.
    void chargePostingRequested();

private:
    enum View { Blocks, Rooms, ReservationActions }; // in the order of the buttons in `allBtnBar`
    void createLayout();
    void connectRoomsGrid();
    void connectActions();
    void selectView(int view);
    bool canEditRoom(const QVariant &room);
    void handleActionFinished(const QString &actionCaption);
    void reloadBlocksAndRooms();
    void showReloadedRooms(const QList<ResrvListDto> &rooms);
    // Shows the server's rooms. Each room keeps its line, so that the user can continue to type.
    void mergeReservationRoomsIntoGrid();
    struct FilledCell;
    // Call after the rows were replaced while the user may be typing into the cell `line`, `column`. Selects another
    // cell if the server has refused the value that the user entered before, or if this cell isn't empty any more.
    void correctTypingCellAfterMerge(int line, int column, bool wasEmpty, const FilledCell &lastFilledCell);
    void leaveCellFilledMeanwhile(const QVariant &room, bool hasStepJustOpened);
    void selectFirstEmptyCell();
    // Call before the list of rooms is hidden. If it shows why a room number was rejected, a toast shows this instead.
    void moveRoomNumberErrorToToast();
    void showSelectedView();
    void handleRoomSelectionChanged();
    void focusSelectedView();
    void fetchFreeRooms();
    // Called when the user has edited the room number or the name in a row.
    void saveEditedRoomField(int row, const QByteArray &field);
    void assignTypedRoomNumber(int row, const QString &number, const QString &previousNumber);
    // Saves the name that the user has typed for a room. Continues even if the user has left this step. `previousName`
    // is the name that the list showed before.
    void saveGuestName(const RoomLine &room, const QString &previousName);
    // Returns the names of people who have booked several rooms. If the user replaces such a name in a room, the new
    // name belongs to another guest. A name in which the user has only corrected a typing error is omitted.
    QStringList bookersOfSeveralRooms(const RoomLine &room);
    SelectedRooms selectedRooms() const;

    SingleChoiceButtonBar *allBtnBar; // selects the view
    Grid *dgSumery;                   // lists the blocks
    Grid *dgDetail;                   // lists the rooms
    Grid *freeRoomNumbersGrid;
    QLabel *roomCountLabel;
    ActionList *roomActions, *wholeReservationActions;
    ActionBoard *reservationActionBoard;
    QScrollArea *reservationActionArea; // contains the board
    QWidget *gridsContainer;
    QList<ResrvListDto> reservationRooms;
    // Set while the server is assigning room numbers. After the reply, the program tells the user if some rooms still
    // have no number.
    struct
    {
        int roomsWithoutNumber = 0, roomsWithNumber = 0; // before the request
    } pendingRoomAssignment;
    Num shownReservationId;
    QString freeRoomsQueryKey; // room type and dates for which the free rooms are shown
    // The room number that the user has typed into the selected row; empty if they have deleted it. Only set while the
    // action that saves it is being started.
    std::optional<QString> roomNumberToAssign;
    // The cell that the user has just filled. If the server refuses the value, this becomes the current cell again, so
    // that the user can type another value.
    static constexpr int NoLine = 0; // the user hasn't filled a cell
    // The user has just opened this step. They may already be typing into the selected cell.
    static constexpr int StepJustOpened = -1;
    struct FilledCell
    {
        int line = NoLine, column = 0;
    } lastCellFilledByUser;
    StaleReplyFilter latestRoomsRequest, latestBlocksRequest, latestFreeRoomsRequest;
};
