#pragma once

#include "base/callback.h"
#include "base/timer.h"
#include "hotel/room/room_board.h"
#include "hotel/room/room_state_changes.h"
#include "hotel/stay/stay_query.h"
#include "screens/rooms/board/quick_booking_panel.h"
#include "ui/panels/oc_container.h"

class CalloutPanel;
class RoomStateChangePanel;
class ChartContainer;
class RoomFilterPanel;
class QLabel;
class QPushButton;
class RoomToolTip;
class TextInputEx;

// The room board, which reception keeps open all day. It shows every room with its state and its special features.
// Buttons, filters and a search limit which rooms are displayed. The user can select rooms for an action, such as a
// check-in.
class RoomStatusView : public OCContainer
{
    Q_OBJECT

public:
    RoomStatusView();

    void opened() override;
    void closed() override;
    void refresh();
    bool isQuickCheckInOpen() const; // false if the panel is open for a reservation: see isQuickBookingOpen()

protected:
    bool focusNextPrevChild(bool next) override;

private:
    void createLayout();
    QLayout *createFilterBar();
    void createActionButtons();
    void connectSearchAndFilters();
    void connectSelectionPanels();
    void connectBoardAndToolTip();
    void openPoliceCheckIn();
    void openStateChangeMenu(QPushButton *menuButton);
    void loadFilterLists();
    void showFloorNames(const QVariantList &floors);
    void loadTileStyleAndRooms();
    void loadRooms();
    void loadRoomsInBackground();
    void roomQuery();                   // searches rooms by the text in the search field
    void roomFilter(int pressedButton); // applies the state filter with this index in stateFilterButtons
    void clearAllFilters();
    void showRoomCounts(const QList<int> &newCounts, int newTotal);

    void startStateChange(const RoomStateCommand &change);
    void startQuickBooking(QuickBookingPanel::Mode mode);
    void startRoomSelection();
    bool isSelectingRooms() const;
    bool isQuickBookingOpen() const;
    void sendStateChange(const QStringList &rooms, const RoomStateChangeDetails &details);
    void endRoomSelection();
    void hideSelectionPanels();
    // Returns the room number as the hotel writes it, or an empty text if there is no such room.
    QString findTypedRoomNumber(const QString &typed) const;
    bool isRoomVacantAndDirty(const QString &rmno) const;

    void handleRoomPress(const QString &rmno);
    void fetchAndShowRoomToolTip(const QString &rmno);
    void hideRoomToolTip();
    void handleRoomActivated(const QString &rmno);
    void fetchAndOpenStayInRoom(const QString &rmno);
    void openCheckIn(const QString &rmno);
    void openNewlyCheckedInStays(const QList<ResrvListDto> &stays);
    void openNewReservation(const QString &rmno);

    TextInputEx *search;
    QList<QPushButton *> stateFilterButtons;
    QLabel *roomCount;      // shows `totalRooms`
    QPushButton *btnFilter; // shows and hides filterPanel
    QPushButton *overviewButton, *openLegendButton;
    QWidget *actionButtonRow;
    RoomStateChangePanel *stateChangePanel;
    QuickBookingPanel *quickCheckInContainer; // also for reservations
    RoomFilterPanel *filterPanel;
    ChartContainer *roomBoardWidget;
    RoomToolTip *roomToolTip;

    RoomBoard::Filter itemFilter;                         // limits the displayed rooms
    std::optional<RoomStaClass> tileStyle;                // unset until it is loaded
    const RoomStateCommand *currentStateChange = nullptr; // the change for which the user is selecting rooms
    QString activeSearchText;                             // limits the displayed rooms until the next search
    Num lastUpdateTime = 0;                               // the server's time of the displayed data
    QList<int> roomCountsPerFilterButton;
    int totalRooms = 0;
    QString toolTipRoomNumber; // the room whose details are shown, or will be after a delay
    QTimer toolTipDelayTimer;
    PeriodicTask roomPollingTask;
    StaleReplyFilter latestRoomsRequest, latestToolTipRequest;
};
