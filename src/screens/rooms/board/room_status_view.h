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
    bool isQuickCheckInOpen() const;

private:
    QLayout *createFilterBar();
    void connectBoardAndToolTip();
    void createActionButtons();
    void loadFilterLists();
    void loadTileStyleAndRooms();
    void loadRooms();
    void loadRoomsInBackground();
    void roomQuery();            // searches rooms by the text in the search field
    void roomFilter(int toggle); // applies the state filter whose button the user has pressed
    void showRoomCounts(const QList<int> &newCounts, int newTotal);

    void startStateChange(const RoomStateCommand &change);
    void startQuickBooking(QuickBookingPanel::Mode mode);
    void startRoomSelection();
    bool isSelectingRooms() const;
    void sendStateChange(const QStringList &rooms, const RoomStateChangeDetails &details);
    void endRoomSelection();

    void handleRoomPress(const QString &rmno);
    void fetchAndShowRoomToolTip(const QString &rmno);
    void hideRoomToolTip();
    void handleRoomActivated(const QString &rmno);
    void openCheckIn(const QString &rmno);
    void openNewlyCheckedInStays(const QList<ResrvListDto> &stays);
    void openNewReservation(const QString &rmno);

    TextInputEx *search;
    QList<QPushButton *> stateFilterButtons;
    QLabel *roomCount;
    QPushButton *btnFilter;
    QWidget *actionButtonRow;
    RoomStateChangePanel *stateChangePanel;
    QuickBookingPanel *quickCheckInContainer; // also for reservations
    RoomFilterPanel *filterPanel;
    ChartContainer *roomBoardWidget;
    RoomToolTip *roomToolTip;

    RoomBoard::Filter itemFilter;
    std::optional<RoomStaClass> tileStyle;
    const RoomStateCommand *currentStateChange = nullptr;
    QString activeSearchText; // limits the displayed rooms until the next search
    Num lastUpdateTime = 0;
    QList<int> roomCountsPerFilterButton;
    int totalRooms = 0;
    QString toolTipRoomNumber;
    QTimer toolTipDelayTimer;
    PeriodicTask roomPollingTask;
    StaleReplyFilter latestRoomsRequest, latestToolTipRequest;
};
