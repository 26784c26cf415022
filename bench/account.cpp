// How long the account of a stay takes to open, and its actions to follow a selection among two thousand lines.
#include "practice_hotel.h"

#include "app/actions.h"
#include "app/main_view.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/staff/login_util.h"
#include "hotel/stay/stay_service.h"
#include "hotel/system/constants.h"
#include "hotel/system/shared_state.h"
#include "local/storage.h"
#include "local/sync.h"
#include "remote/remote_conn.h"
#include "screens/cashier/account_actions.h"
#include "screens/screens.h"
#include "ui/forms/step_form.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

static double milliseconds(const std::function<void(std::function<void()> done)> &work)
{
    QElapsedTimer timer;
    timer.start();
    bool ready = false;
    work([&ready] { ready = true; });
    while (!ready)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return double(timer.nsecsElapsed()) / 1e6;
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
            {"ZHOU", "mivo", "PRACTICE"}, {&owner, [=](const UserDto &) { done(); }},
            {&owner, [](const LoginUtil::Failure &failure) { qFatal("%s", qPrintable(failure.text)); }});
    });
    SyncDBUtil sync;
    milliseconds([&](auto done) {
        QObject::connect(&sync, &SyncDBUtil::syncSuccess, &owner, done);
        QObject::connect(&sync, &SyncDBUtil::syncFailed, [](const QString &error) { qFatal("%s", qPrintable(error)); });
        sync.run();
    });
    const double guest = hotel.store.cell("select min(id) from master_base where sta = 'I'").toDouble();
    std::optional<FMasterDto> stay;
    milliseconds([&](auto done) {
        FMasterFacadeService::findByMasterId({}, guest, {&owner, [&stay, done](const std::optional<FMasterDto> &found) {
                                                             stay = found;
                                                             done();
                                                         }});
    });

    MainView view(screens());
    view.resize(1024, 768);
    view.show();
    Views::openClient(StaticConst::CLIENT_MASTER, QVariant::fromValue(*stay));
    view.grab();
    auto *steps = view.findChild<StepContainer *>();
    for (const char *time : {"first", "second", "third"}) {
        steps->setSelected(StaticConst::MASTER_STEP4);
        view.grab();
        printf("account opens, %-6s time %9.2f ms\n", time, milliseconds([&](auto done) {
                   steps->setSelected(StaticConst::MASTER_STEP6);
                   view.grab();
                   done();
               }));
    }

    FolioView folio{*stay};
    for (int i = 0; i < 2000; ++i) {
        AccountTransRmDto line;
        line.id = i;
        line.taCode = i % 5 ? "2020" : "9000";
        line.arrangeCode = i % 5 ? "20" : "98";
        line.charge = i % 5 ? 12.5 : 0;
        folio.chosen.append(line);
    }
    Actions<FolioView> actions(&owner, accountActions(), [&] { return folio; });
    constexpr int rounds = 100;
    const double all = milliseconds([&](auto done) {
        for (int i = 0; i < rounds; ++i) {
            FolioTotals::of(folio.chosen);
            actions.refresh();
        }
        done();
    });
    printf("actions and sums, 2000 lines %7.2f ms\n", all / rounds);
}
