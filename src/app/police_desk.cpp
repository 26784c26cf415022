#include "app/police_desk.h"

#include "app/window/notice_bar.h"
#include "device/police_reports.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/store/kept.h"
#include "remote/background.h"
#include "ui/panels/fault_message.h"

#include <QApplication>

namespace {

bool isTold = false; // that the server can't be reached, until a report leaves again

QString waitingNote(qsizetype count)
{
    return u'\n' + LanguageUtil::getMessage(Language::text("police_reports_wait"), int(count));
}

// The next guest is being typed by then.
void tell(const QString &name, const QString &text, const QList<NoticeBar::Answer> &answers = {})
{
    NoticeBar::say("police " + name, text, answers);
}

void send(const QString &point, Num stay);

void sendLater(const QString &point, Num stay)
{
    QTimer::singleShot(PoliceReports::retryAfter, UserManager::whileLoggedIn(), [=] { send(point, stay); });
}

void send(const QString &point, Num stay)
{
    const auto owner = MasterUtil::waitingReports("server"), key = point + stay.toString();
    const int version = Kept::versions(owner).value(key);
    if (!version)
        return; // sent meanwhile
    const auto held = Kept::hold(owner, key);
    if (!held)
        return sendLater(point, stay);
    // Nobody waits for it: keys that are typed meanwhile count.
    const LookUp background(UserManager::whileLoggedIn());
    const auto done = [=] {
        held->release();
        if (Kept::versions(owner).value(key) == version)
            Kept::forget(owner, key);
        else
            send(point, stay); // the guest was changed once more
    };
    // The answer counts for the next user, too.
    InterfacePoliceFacadeService::saveInterfacePoliceByBizPoint(
        point, stay.toString(), {},
        {PoliceReports::queue(),
         [done] {
             isTold = false;
             done();
         }},
        {PoliceReports::queue(), [=](const Fault &fault) {
             if (owner != MasterUtil::waitingReports("server"))
                 return; // it waits for its hotel
             if (fault.kind == Fault::Business) {
                 done();
                 return tell("refused " + point + stay.toString(), faultText(fault));
             }
             // While the program is locked it waits for who unlocks it.
             if (fault.kind != Fault::Refused && !std::exchange(isTold, true))
                 tell("waiting", faultText(fault) + waitingNote(Kept::all(owner).size()));
             sendLater(point, stay);
         }});
}

} // namespace

void PoliceDesk::start()
{
    const auto *reports = PoliceReports::queue();
    const auto failed = [](const QString &error) { return Language::text("public_data_upload_fault") + error; };
    QObject::connect(reports, &PoliceReports::failed, qApp, [reports, failed](const QString &error) {
        tell("device", failed(error) + waitingNote(reports->waiting()));
    });
    QObject::connect(reports, &PoliceReports::refused, qApp,
                     [reports, failed](const PoliceReport &report, const QString &error) {
                         tell("device " + report.name, failed(report.name + u' ' + error),
                              {{"underway_send", {reports, [] { MasterUtil::resumeReports(); }}},
                               {"close_label", {reports, [report] { MasterUtil::forgetReport(report); }}}});
                     });
    // They are kept, and leave when somebody works for their hotel again: another one has its own police system.
    EventLocator::listen(EventTypes::LOGOUT, qApp, [] { PoliceReports::queue()->clear(); });
    EventLocator::listen(EventTypes::SYNC_SUCCESS, qApp, [] {
        isTold = false;
        MasterUtil::resumeReports();
        for (const auto &waiting : Kept::all(MasterUtil::waitingReports("server")))
            send(value(waiting, "point").toString(), value(waiting, "stay").toDouble());
    });
}

std::function<void()> PoliceDesk::report(const QString &point, Num stay)
{
    Kept::keep(MasterUtil::waitingReports("server"), point + stay.toString(),
               QVariantMap{{"point", point}, {"stay", stay.toDouble()}});
    return [=] { send(point, stay); };
}
