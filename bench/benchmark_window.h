#pragma once

#include "stopwatch.h"

#include "practice_hotel.h"

#include "app/window/main_view.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/login_util.h"
#include "local/store/storage.h"
#include "local/sync.h"
#include "remote/remote_conn.h"
#include "screens/screens.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QTemporaryDir>

// Runs the work, and returns when it has called `done` and the window is painted.
inline void runUntilDone(const std::function<void(std::function<void()> done)> &work)
{
    bool ready = false;
    work([&ready] { ready = true; });
    while (!ready)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    QCoreApplication::sendPostedEvents(); // paints the window
}

// Returns how long runUntilDone() takes. Work that needs no reply can call `done` at its end: then no replies that
// arrive meanwhile are handled, as they would be by measureMilliseconds() in stopwatch.h.
inline double measureMilliseconds(const std::function<void(std::function<void()> done)> &work)
{
    QElapsedTimer timer;
    timer.start();
    runUntilDone(work);
    return timer.nsecsElapsed() / 1e6;
}

// The main window with a logged-in user. The practice hotel runs in the same process.
class BenchmarkWindow
{
public:
    QApplication app;
    QTemporaryDir temporaryDataFolder;
    std::unique_ptr<PracticeHotel> hotel;
    const QObject owner; // of callbacks
    std::unique_ptr<MainView> view;

    BenchmarkWindow(int &argc, char **argv)
        : app(argc, argv)
    {
        setStorageFolder(temporaryDataFolder.path());
        Theme::apply(app);
        hotel = std::make_unique<PracticeHotel>(temporaryDataFolder.filePath("hotel.db"));
        constexpr quint16 anyFreePort = 0;
        if (!hotel->listen(anyFreePort))
            qFatal("the practice hotel does not start");
        StaticVar::setServerUrl(hotel->address());
        RemoteConn::setEndpoint(hotel->address() + "varomivo/messagebroker/amf");
        const LoginUtil::Credentials credentials{.userCode = "LIN", .password = "mivo", .hotelCode = "PRACTICE"};
        runUntilDone([&](auto done) {
            LoginUtil::startLogin(
                credentials, {&owner, [=](const UserDto &) { done(); }},
                {&owner, [](const LoginUtil::Failure &failure) { qFatal("%s", qPrintable(failure.text)); }});
        });
        SyncDBUtil sync; // fetches the code tables
        runUntilDone([&](auto done) {
            QObject::connect(&sync, &SyncDBUtil::syncSuccess, &owner, done);
            QObject::connect(&sync, &SyncDBUtil::syncFailed,
                             [](const QString &error) { qFatal("%s", qPrintable(error)); });
            sync.run();
        });
        view = std::make_unique<MainView>(allScreenDefinitions());
        view->resize(1024, 768);
        view->show();
    }

    // Prints how long the screen takes to open. Opens it three times, because the first time also creates it.
    void printScreenOpeningDurations(QLatin1String screen, const QVariant &data = {})
    {
        for (const char *ordinal : {"first", "second", "third"}) {
            const double opened = measureMilliseconds([&](auto done) {
                Views::openClient(screen, data);
                view->grab();
                done();
            });
            printDuration(QByteArray("screen opens, " + QByteArray(ordinal) + " time"), opened);
            Views::openClient(StaticConst::CLIENT_HOME);
        }
    }
};
