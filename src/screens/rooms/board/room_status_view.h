#pragma once

#include "base/reply.h"
#include "base/timer.h"
#include "hotel/room/room_board.h"
#include "hotel/room/room_changes.h"
#include "hotel/stay/stay_query.h"
#include "ui/panels/opened.h"

class CalloutPanel;
class ChangePanel;
class ChartContainer;
class FilterPanel;
class QLabel;
class QPushButton;
class QuickPanel;
class RoomToolTip;
class TextInputEx;

// The board that hangs open all day: every room with its state and what is special about it. It narrows by toggles,
// filters and a search, and rooms are picked on it for whatever is done to them.
class RoomStatusView : public OCContainer
{
    Q_OBJECT

public:
    RoomStatusView();

    void opened() override;
    void closed() override;
    void refresh();
    // A guest is checked in here.
    bool checksIn() const;

private:
    void makeActions();
    void loadLists();
    void loadLook();
    void load(bool quietly);
    void roomQuery();
    void roomFilter(int toggle);
    void showCounts(const QList<int> &counts, int all);

    void begin(const RoomChange &change);
    void beginQuick(bool checkIn);
    void beginPicking();
    bool isPicking() const;
    void send(const QStringList &rooms, const RoomChangeDetails &details);
    void endMode();

    void pressed(const QString &rmno);
    void showTip(const QString &rmno);
    void hideTip();
    void openRoom(const QString &rmno);
    void checkIn(const QString &rmno);
    void openCheckedIn(const QList<ResrvListDto> &stays);
    void reserve(const QString &rmno);

    TextInputEx *search;
    QList<QPushButton *> toggles;
    QLabel *roomCount;
    QPushButton *btnFilter;
    QWidget *actions;
    ChangePanel *changePanel;
    QuickPanel *quickCheckInContainer;
    FilterPanel *filterPanel;
    ChartContainer *chart;
    RoomToolTip *tip;

    RoomBoard::Filter itemFilter;
    std::optional<RoomStaClass> look;
    const RoomChange *mode = nullptr;
    QString searched; // stays in force until another search
    Num lastUpdate = 0;
    QList<int> counts;
    int all = 0;
    QString tipRoom;
    QTimer tipDelay;
    TickJob poll;
    Latest rooms, tips;
};
