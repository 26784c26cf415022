// Measures how long the screen for walk-ins (guests without a reservation) takes to open, how long its look-ups take,
// and how much memory the program uses after a day of work. The practice hotel runs in the same process.
#include "benchmark_window.h"

#include "app/window/tray.h"
#include "hotel/guest/guest_service.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_service.h"

#include <QFile>
#include <QTest>

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    BenchmarkWindow desk(argc, argv);
    desk.printScreenOpeningDurations(StaticConst::CLIENT_MASTER);

    RateQueryDto rates;
    rates.arr = QDateTime::currentDateTime();
    rates.dateDayCount = 2;
    RoomQueryDto rooms;
    rooms.staOcc = RoomOccupancy::VACANT;
    rooms.arr = rates.arr;
    rooms.dep = rates.arr.addDays(2);
    constexpr int rounds = 2; // the second round shows how long repeated requests take
    for (int i = 0; i < rounds; ++i) {
        printDuration("room types", measureMilliseconds([&](auto done) {
                          FRoomFacadeService::rateQuery(rates, {&desk.owner, [=](const auto &) { done(); }});
                      }));
        printDuration("rooms", measureMilliseconds([&](auto done) {
                          FRoomFacadeService::listByRoomQuery(rooms, {&desk.owner, [=](const auto &) { done(); }});
                      }));
        printDuration("rate codes", measureMilliseconds([&](auto done) {
                          FRoomFacadeService::listByRateQueryDto(rates, {&desk.owner, [=](const auto &) { done(); }});
                      }));
        printDuration("guests by name", measureMilliseconds([&](auto done) {
                          GuestInfoFacadeService::findByGuestSearchDtoMIVO(
                              GuestSearchDto::fromText("Sandra"), {&desk.owner, [=](const auto &) { done(); }});
                      }));
    }

    // Simulates a day at the front desk, in which stays are opened and closed.
    // The practice hotel replaces the names of codes, such as IN_HOUSE, in its SQL.
    QList<FMasterDto> stays;
    for (const auto &row :
         desk.hotel->database.queryRows("select id from master_base where sta = IN_HOUSE and master_id = id limit 20"))
        runUntilDone([&](auto done) {
            FMasterFacadeService::findByMasterId(value(row, "id").toDouble(),
                                                 {&desk.owner, [&stays, done](const std::optional<FMasterDto> &stay) {
                                                      stays.append(*stay);
                                                      done();
                                                  }});
        });
    const auto megabytes = [] {
        QFile memory("/proc/self/statm");
        constexpr int residentPagesField = 1, pagesPerMegabyte = 256;
        return memory.open(QFile::ReadOnly)
                   ? memory.readAll().split(' ')[residentPagesField].toDouble() / pagesPerMegabyte
                   : 0;
    };
    // Sends a request and waits for its reply. The server replies in the order of the requests, so no earlier request
    // is pending any more. Otherwise, the memory of pending requests would be included.
    const auto waitForReplies = [&] {
        runUntilDone([&](auto done) {
            FMasterFacadeService::statReserve1({&desk.owner, [done](const auto &) { done(); }});
        });
    };
    for (int opened = 1; opened <= 2000; ++opened) {
        Views::openClient(StaticConst::CLIENT_MASTER, QVariant::fromValue(stays[opened % stays.size()]));
        waitForReplies();
        Views::middleContent()->pop();
        if (opened == 100 || opened % 1000 == 0)
            printf("memory after %4d stays %21.1f MB\n", opened, megabytes());
    }

    // Measures the memory again after walk-ins were typed and discarded.
    int keys = 0;
    for (int typed = 1; typed <= 600; ++typed) {
        Views::openClient(StaticConst::CLIENT_MASTER);
        // Types values into several fields. Tab goes to the next one.
        for (const char key : QByteArray("2\t\tST\t506\tSandra Kim\t\t02\tP12345\t")) {
            auto *field = QApplication::focusWidget();
            if (!field)
                break;
            if (key == '\t')
                QTest::keyClick(field, Qt::Key_Tab);
            else
                QTest::keyClick(field, key);
            ++keys;
        }
        waitForReplies();
        Views::middleContent()->pop();
        TrayManager::getInstance().removeAllTray();
        if (typed == 60 || typed % 300 == 0)
            printf("memory after %5d keys %21.1f MB\n", keys, megabytes());
    }
}
