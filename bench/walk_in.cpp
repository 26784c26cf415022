// How long the screen for a walk-in takes to open, and how long its look-ups take on a practice hotel that shares the
// processor with it; and what memory a day of stays takes.
#include "practice_hotel.h"

#include "app/main_view.h"
#include "hotel/guest/guest_service.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/login_util.h"
#include "hotel/stay/stay_service.h"
#include "hotel/system/constants.h"
#include "hotel/system/shared_state.h"
#include "local/storage.h"
#include "local/sync.h"
#include "remote/remote_conn.h"
#include "screens/screens.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>

// Until the function that it hands to the work is called, and all that follows is drawn.
static double milliseconds(const std::function<void(std::function<void()> done)> &work)
{
    QElapsedTimer timer;
    timer.start();
    bool ready = false;
    work([&ready] { ready = true; });
    while (!ready)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    QCoreApplication::sendPostedEvents();
    return timer.nsecsElapsed() / 1e6;
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    QTemporaryDir folder;
    setStorageFolder(folder.path());
    Theme::apply(app);
    PracticeHotel hotel(folder.filePath("hotel.db"));
    if (!hotel.listen(0))
        qFatal("the practice hotel does not start");
    StaticVar::setServerUrl(hotel.address());
    RemoteConn::setEndpoint(hotel.address() + "varomivo/messagebroker/amf");
    QObject owner;
    milliseconds([&](auto done) {
        LoginUtil::startLogin(
            {"LIN", "mivo", "PRACTICE"}, {&owner, [=](const UserDto &) { done(); }},
            {&owner, [](const LoginUtil::Failure &failure) { qFatal("%s", qPrintable(failure.text)); }});
    });
    SyncDBUtil sync;
    milliseconds([&](auto done) {
        QObject::connect(&sync, &SyncDBUtil::syncSuccess, &owner, done);
        QObject::connect(&sync, &SyncDBUtil::syncFailed, [](const QString &error) { qFatal("%s", qPrintable(error)); });
        sync.run();
    });

    MainView view(screens());
    view.resize(1024, 768);
    view.show();
    for (const char *time : {"first", "second", "third"}) {
        const double opened = milliseconds([&](auto done) {
            Views::openClient(StaticConst::CLIENT_MASTER);
            view.grab();
            done();
        });
        printf("%-36s %7.1f ms\n", QByteArray("screen opens, " + QByteArray(time) + " time").data(), opened);
        Views::openClient(StaticConst::CLIENT_HOME);
    }

    RateQueryDto rates;
    rates.arr = QDateTime::currentDateTime();
    rates.dateDayCount = 2;
    RoomQueryDto rooms;
    rooms.staOcc = "V";
    rooms.arr = rates.arr;
    rooms.dep = rates.arr.addDays(2);
    const auto show = [](const char *what, double time) { printf("%-36s %7.1f ms\n", what, time); };
    for (int i = 0; i < 2; ++i) {
        show("room types", milliseconds([&](auto done) {
                 FRoomFacadeService::rateQuery({}, {}, rates, {&owner, [=](const auto &) { done(); }});
             }));
        show("rooms", milliseconds([&](auto done) {
                 FRoomFacadeService::listByRoomQuery({}, {}, rooms, {&owner, [=](const auto &) { done(); }});
             }));
        show("rate codes", milliseconds([&](auto done) {
                 FRoomFacadeService::listByRateQueryDto({}, {}, rates, {&owner, [=](const auto &) { done(); }});
             }));
        show("guests by name", milliseconds([&](auto done) {
                 GuestInfoFacadeService::findByGuestSearchDtoMIVO(GuestSearchDto::of("Sandra"),
                                                                  {&owner, [=](const auto &) { done(); }});
             }));
    }

    // A day at the desk: stays are opened and closed again.
    QList<FMasterDto> stays;
    for (const auto &row : hotel.store.rows("select id from master_base where sta = 'I' and master_id = id limit 20"))
        milliseconds([&](auto done) {
            FMasterFacadeService::findByMasterId({}, value(row, "id").toDouble(),
                                                 {&owner, [&stays, done](const std::optional<FMasterDto> &stay) {
                                                      stays.append(*stay);
                                                      done();
                                                  }});
        });
    const auto megabytes = [] {
        QFile memory("/proc/self/statm");
        return memory.open(QFile::ReadOnly) ? memory.readAll().split(' ')[1].toDouble() / 256 : 0;
    };
    for (int opened = 1; opened <= 2000; ++opened) {
        Views::openClient(StaticConst::CLIENT_MASTER, QVariant::fromValue(stays[opened % stays.size()]));
        QTest::qWait(1);
        Views::middleContent()->pop();
        if (opened == 100 || opened == 1000 || opened == 2000)
            printf("memory after %4d stays %21.1f MB\n", opened, megabytes());
    }
}
