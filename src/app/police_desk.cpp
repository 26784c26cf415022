#include "app/police_desk.h"

#include "app/window/notice_bar.h"
#include "device/police_reports.h"
#include "hotel/calls/unfinished.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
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

void takeBack(const QString &name) { NoticeBar::takeBack("police " + name); }

// By whose it is: names get corrected.
QString nameOf(const PoliceReport &report) { return "device " + report.flag + report.masterId; }

const char *const forServer = "police/server";

Unfinished reportOf(const QString &point, Num stay) { return {forServer, point + stay.toString()}; }

void send(const QString &point, Num stay)
{
    const auto report = reportOf(point, stay);
    const auto done = [=] {
        report.done();
        send(point, stay); // the guest may have been changed once more
    };
    const auto failed = [=](const Fault &fault) {
        report.letGo();
        if (!report.isHere())
            return; // it waits for its hotel
        if (fault.kind == Fault::Business) {
            done();
            return tell("refused " + point + stay.toString(), faultText(fault));
        }
        // While the program is locked it waits for who unlocks it. After a lost answer there is nothing to look at.
        const auto why = fault.isAnswerLost() ? QString() : faultText(fault);
        if (fault.kind != Fault::Refused && !std::exchange(isTold, true))
            tell("waiting", (why + waitingNote(Unfinished::all(forServer).size())).trimmed());
        Unfinished::later([=] { send(point, stay); });
    };
    report.attempt([=] {
        // Nobody waits for it: keys that are typed meanwhile count.
        const LookUp background(UserManager::whileLoggedIn());
        // The answer counts for the next user, too.
        InterfacePoliceFacadeService::saveInterfacePoliceByBizPoint(point, stay.toString(), {},
                                                                    {PoliceReports::queue(),
                                                                     [done] {
                                                                         isTold = false;
                                                                         takeBack("waiting");
                                                                         done();
                                                                     }},
                                                                    {PoliceReports::queue(), failed});
    });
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
                         tell(nameOf(report), failed(report.name + u' ' + error),
                              {{"underway_send", {reports, [] { MasterUtil::resumeReports(); }}},
                               {"close_label", {reports, [report] { MasterUtil::forgetReport(report); }}}});
                     });
    QObject::connect(reports, &PoliceReports::left, qApp, [](const PoliceReport &report) {
        takeBack("device");
        takeBack(nameOf(report));
    });
    // Reports are kept, and leave when somebody works for their hotel again: another one has its own police system.
    EventLocator::listen(EventTypes::LOGOUT, qApp, [] { PoliceReports::queue()->clear(); });
    EventLocator::listen(EventTypes::SYNC_SUCCESS, qApp, [] {
        isTold = false;
        MasterUtil::resumeReports();
        for (const auto &report : Unfinished::all(forServer)) {
            const auto what = report.what();
            send(value(what, "point").toString(), value(what, "stay").toDouble());
        }
    });
}

std::function<void()> PoliceDesk::report(const QString &point, Num stay)
{
    reportOf(point, stay).keep(QVariantMap{{"point", point}, {"stay", stay.toDouble()}});
    return [=] { send(point, stay); };
}
