#pragma once

#include "base/callback.h"
#include "base/timer.h"
#include "hotel/room/room_board.h"
#include "hotel/room/room_changes.h"
#include "hotel/stay/stay_query.h"
#include "ui/panels/oc_container.h"

class CalloutPanel;
class RoomChangePanel;
class ChartContainer;
class RoomFilterPanel;
class QLabel;
class QPushButton;
class QuickBookingPanel;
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
    bool isCheckingIn() const;

private:
    void createActions();
    void loadLists();
    void loadTileStyle();
    void load(bool quietly);
    void roomQuery();
    void roomFilter(int toggle);
    void showCounts(const QList<int> &newCounts, int newTotal);

    void startChange(const RoomChange &change);
    void startQuickBooking(bool checkIn);
    void startRoomSelection();
    bool isSelectingRooms() const;
    void sendChange(const QStringList &rooms, const RoomChangeDetails &details);
    void endRoomSelection();

    void handleRoomPress(const QString &rmno);
    void showTip(const QString &rmno);
    void hideTip();
    void openRoom(const QString &rmno);
    void checkIn(const QString &rmno);
    void openCheckedInStays(const QList<ResrvListDto> &stays);
    void reserve(const QString &rmno);

    TextInputEx *search;
    QList<QPushButton *> flagToggles;
    QLabel *roomCount;
    QPushButton *btnFilter;
    QWidget *actions;
    RoomChangePanel *changePanel;
    QuickBookingPanel *quickCheckInContainer;
    RoomFilterPanel *filterPanel;
    ChartContainer *chart;
    RoomToolTip *tip;

    RoomBoard::Filter itemFilter;
    std::optional<RoomStaClass> tileStyle;
    const RoomChange *currentChange = nullptr;
    QString activeSearch; // limits the displayed rooms until the next search
    Num lastUpdate = 0;
    QList<int> flagCounts;
    int totalRooms = 0;
    QString tipRoom;
    QTimer tipDelay;
    PeriodicTask poll;
    StaleReplyFilter latestRooms, latestTip;
};
