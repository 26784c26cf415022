// Measures how long the reservation screen takes to open, and how long a user waits for a group of 200 rooms.
#include "benchmark_window.h"

#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "ui/grids/grid.h"

// Builds an unsaved group of four blocks with 50 rooms each. The total of 200 has to agree with
// roomCount in main(), and main() adds 60 rooms of each of these types, so that 50 can be
// assigned.
static FMasterDto makeGroupReservation()
{
    FMasterDto group;
    auto &base = group.masterBase;
    base.sta = StaySta::RESERVED;
    base.isResrv = "T";
    base.rsvClass = StayClass::GROUP;
    // The arrival is 30 days ahead at 18:00, as 18 * 3600 = 64,800 seconds after midnight. The
    // departure is derived from it and falls two days later at the same time.
    base.arr = QDate::currentDate().addDays(30).startOfDay().addSecs(18 * 3600);
    base.dep = base.arr.addDays(2);
    group.masterGuest.name = "Two hundred";
    for (const auto *rmtype : {"ST", "SK", "DK", "SU"}) {
        RsvSrc block; // rooms of one type that are reserved together
        block.rmtype = rmtype;
        block.rmnum = 50;
        block.ratecode = "RACK";
        block.ratecodeCategory = "R";
        // Each block repeats the dates of the group, both as its own dates and as those of the
        // reservation.
        block.arrDate = block.rsvArrDate = base.arr;
        block.depDate = block.rsvDepDate = base.dep;
        group.rsvSrcList.append(block);
    }
    return group;
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    BenchmarkWindow desk(argc, argv);
    desk.printScreenOpeningDurations(StaticConst::CLIENT_RESRV);

    // Adds enough rooms for the group.
    desk.hotel->database.run("with recursive n(i) as (select 1 union all select i + 1 from n where i < 60) "
                             "insert into room_no(code, code_inner, building, floor, rmtype) "
                             "select rmtype || i, rmtype || i, 'C', '9', rmtype "
                             "from n, (select column1 as rmtype from (values ('ST'), ('SK'), ('DK'), ('SU')))");
    // Holds the server's latest version of the reservation. The steps below take its id from here,
    // so the first save has to come before them.
    FMasterDto saved;
    // qFatal() ends the program with the server's message. After a fault done() isn't called, so
    // there would be no duration to print.
    const Callback<Fault> failed{&desk.owner, [](const Fault &fault) { qFatal("%s", qPrintable(fault.faultString)); }};
    // Serves both for a new stay, with an empty stayBeforeEdit, and for an edit, with the version
    // that was read before it. The answer replaces saved.
    const auto saveAndMeasure = [&](const FMasterDto &stay, const FMasterDto &stayBeforeEdit) {
        return measureMilliseconds([&](auto done) {
            StayDesk::checkInOrSaveStay(stay, stayBeforeEdit,
                                        {&desk.owner,
                                         [&saved, done](const FMasterDto &answer) {
                                             saved = answer;
                                             done();
                                         }},
                                        failed);
        });
    };
    printDuration("200 rooms are reserved", saveAndMeasure(makeGroupReservation(), {}));

    // Returns the rows together with the duration, because the rows are needed again as the input
    // for assigning the numbers.
    const auto fetchRoomsAndMeasure = [&] {
        QList<ResrvListDto> rooms;
        const double time = measureMilliseconds([&](auto done) {
            FMasterFacadeService::listDetailResrvListDtoByAccnt(
                saved.masterBase.id, {&desk.owner, [&rooms, done](const QList<ResrvListDto> &rows) {
                                          rooms = rows;
                                          done();
                                      }});
        });
        return std::pair(rooms, time);
    };
    const auto roomsAndDuration = fetchRoomsAndMeasure();
    const QList<ResrvListDto> rooms = roomsAndDuration.first;
    printDuration("their list arrives", roomsAndDuration.second);
    constexpr auto alwaysF = "F"; // the server requires this argument
    printDuration("all get their numbers", measureMilliseconds([&](auto done) {
                      FMasterFacadeService::autoArrangeRooms(rooms, alwaysF,
                                                             {&desk.owner, [=](const QVariant &) { done(); }}, failed);
                  }));
    // The rooms got their numbers on the server, after saved was filled. It is read again so that
    // the count below and the screen use the present state.
    printDuration("the reservation is read again", measureMilliseconds([&](auto done) {
                      StayDesk::load(saved.masterBase.id,
                                     {&desk.owner, [&saved, done](const std::optional<FMasterDto> &answer) {
                                          saved = *answer;
                                          done();
                                      }});
                  }));
    // A count and not a duration, so it is printed here with the same column widths as
    // printDuration().
    printf("%-36s %7d\n", "rooms with a number", int(saved.masterLinkList.size()));

    desk.printScreenOpeningDurations(StaticConst::CLIENT_RESRV, QVariant::fromValue(saved));
    Views::openClient(StaticConst::CLIENT_RESRV, QVariant::fromValue(saved));
    // Waits until the screen shows the list of rooms.
    constexpr int roomCount = 200;
    Grid *roomGrid = nullptr;
    // Ends only when a visible grid has exactly roomCount rows, so that number has to match the
    // group. WaitForMoreEvents sleeps until something happens, so the loop doesn't keep the
    // processor busy.
    while (!roomGrid) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        for (auto *grid : desk.view->findChildren<Grid *>())
            if (grid->isVisible() && grid->model()->rowCount() == roomCount)
                roomGrid = grid;
    }
    QElapsedTimer timer;
    timer.start();
    // Each step is painted before the next selection. Otherwise, the 200 changes could be merged
    // into a single painting.
    for (int row = 0; row < roomCount; ++row) {
        roomGrid->selectRow(row);
        desk.view->grab();
    }
    // Converts nanoseconds to milliseconds, then takes the average of a step: 1,400,000,000 ns in
    // total are 1400 ms, or 7.0 ms for each of the 200 rows.
    printDuration("a step down the list", timer.nsecsElapsed() / 1e6 / roomCount);
    // Starts again from zero, so the steps above aren't counted in the time for selecting all.
    timer.restart();
    roomGrid->selectAll();
    desk.view->grab();
    printDuration("all are selected", timer.nsecsElapsed() / 1e6);

    // Edits a copy, because saved has to stay as it was: it is passed below as the version before
    // the edit.
    auto changed = saved;
    changed.masterBase.remark = "quiet rooms";
    printDuration("a change is saved", saveAndMeasure(changed, saved));
}
