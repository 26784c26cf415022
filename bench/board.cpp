// Measures how long the room board takes to open with a thousand rooms, to apply updates, and to filter the rooms.
#include "stopwatch.h"

#include "screens/rooms/board/chart_container.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QScrollBar>
#include <cstdio>

namespace {

// Fills a made-up house in which floor, type, state and guest follow from the room's index, so
// that each run gets the same rooms. The board takes this list with its tile style, and later
// calls of setRooms() pass the same list after some states were toggled outside the timed part.
// Order matters at the end: the filter is cleared before the whole house is shown, and that mode
// is left before scrolling.
QList<RealTimeRoomSta> makeRooms()
{
    using namespace RoomSta;
    constexpr const char *types[] = {"SK", "ST", "DK", "FA", "SU"};
    constexpr QLatin1String states[] = {CLEAN, DIRTY, CLEAN, INSPECTED, CLEAN, OUT_OF_ORDER, DIRTY};
    QList<RealTimeRoomSta> rooms(1000);
    for (int i = 0; i < rooms.size(); ++i) {
        auto &room = rooms[i];
        room.floor = QString::number(i / 40 + 1);
        // Room 0 is 101 on floor 1, and room 999 is 2540 on floor 25, as 999 / 40 + 1 = 25 and 999
        // % 40 + 1 = 40. Without the padding, room 11 on floor 1 and room 1 on floor 11 would both
        // be 111.
        room.rmno = room.floor + QString::number(i % 40 + 1).rightJustified(2, u'0');
        room.rmtype = types[i % 5];
        room.roomSta = states[i % 7];
        const bool isOccupied = i % 3 != 0;
        room.occSta = isOccupied ? RoomOccupancy::OCCUPIED : RoomOccupancy::VACANT;
        if (isOccupied)
            room.names = QStringLiteral("客人 %1").arg(i);
        room.isDep = i % 4 ? "F" : "T";
        room.isVip = i % 9 ? "F" : "T";
        room.isUnion = i % 8 ? "F" : "T";
    }
    return rooms;
}

// A room that is dirty, inspected or out of order becomes clean, so each call changes the state.
void toggleClean(RealTimeRoomSta &room)
{
    room.roomSta = room.roomSta == RoomSta::CLEAN ? RoomSta::DIRTY : RoomSta::CLEAN;
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    Theme::apply(app);
    RoomStaClass boardOptions;
    boardOptions.isFloor = boardOptions.isName = "T"; // groups the rooms by floor, and shows the guests' names
    RoomBoard::replaceInvalidTileSizes(boardOptions);
    auto rooms = makeRooms();

    ChartContainer board;
    board.resize(1280, 860);
    std::printf("open 1000 rooms    %6.1f ms\n", measureMilliseconds([&] {
                    board.setTileStyle(boardOptions);
                    board.setRooms(rooms);
                    board.show();
                }));
    double total = 0, slowest = 0;
    constexpr int rounds = 50;
    for (int round = 0; round < rounds; ++round) {
        // The start moves by one each round, so that consecutive rounds change different rooms.
        for (int i = round; i < rooms.size(); i += 20) // changes 50 of the 1000 rooms
            toggleClean(rooms[i]);
        const double duration = measureMilliseconds([&] { board.setRooms(rooms); });
        total += duration;
        slowest = std::max(slowest, duration);
    }
    std::printf("refresh, 50 differ %6.1f ms, slowest %.1f ms\n", total / rounds, slowest);
    RoomBoard::Filter filter;
    // The types repeat every five rooms, so 200 of the 1000 rooms have this one.
    filter.setSelected(RoomBoard::Filter::RoomType, "SK", true);
    std::printf("filter             %6.1f ms\n", measureMilliseconds([&] { board.setRoomFilter(filter); }));
    board.setRoomFilter({});
    std::printf("whole house        %6.1f ms\n", measureMilliseconds([&] { board.setOverviewMode(true); }));
    for (auto &room : rooms)
        toggleClean(room);
    std::printf("whole house, all differ %.1f ms\n", measureMilliseconds([&] { board.setRooms(rooms); }));
    board.setOverviewMode(false);
    std::printf("scroll             %6.1f ms\n",
                measureMilliseconds([&] { board.verticalScrollBar()->setValue(700); }));
}
