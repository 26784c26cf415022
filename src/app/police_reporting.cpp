#include "app/police_reporting.h"

#include "app/window/notice_bar.h"
#include "device/police_report_queue.h"
#include "hotel/calls/pending_task.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "ui/panels/fault_message.h"

#include <QApplication>

namespace {

bool isFailureReported = false; // that the server can't be reached, until a report leaves again

QString pendingReportsText(qsizetype count)
{
    return u'\n' + LanguageUtil::getMessage(Language::text("police_reports_wait"), int(count));
}

// The next guest is being typed by then.
void tell(const QString &name, const QString &text, const QList<NoticeBar::Answer> &answers = {})
{
    NoticeBar::showNotice("police " + name, text, answers);
}

void takeBack(const QString &name) { NoticeBar::removeNotice("police " + name); }

// By whose it is: names get corrected.
QString nameOf(const PoliceReport &report) { return "device " + report.flag + report.masterId; }

const char *const serverReportCategory = "police/server";

PendingTask reportOf(const QString &point, Num stay) { return {serverReportCategory, point + stay.toString()}; }

void send(const QString &point, Num stay)
{
    const auto report = reportOf(point, stay);
    const auto done = [=] {
        report.markDone();
        send(point, stay); // the guest may have been changed once more
    };
    const auto failed = [=](const Fault &fault) {
        report.release();
        if (!report.isOfCurrentHotel())
            return; // it waits for its hotel
        if (fault.kind == Fault::Business) {
            done();
            return tell("refused " + point + stay.toString(), faultText(fault));
        }
        // While the program is locked it waits for who unlocks it. After a lost answer there is nothing to look at.
        const auto why = fault.isReplyLost() ? QString() : faultText(fault);
        if (fault.kind != Fault::NoSession && !std::exchange(isFailureReported, true))
            tell("waiting", (why + pendingReportsText(PendingTask::all(serverReportCategory).size())).trimmed());
        PendingTask::retryLater([=] { send(point, stay); });
    };
    report.runWhenUnclaimed([=] {
        // Nobody waits for it: keys that are typed meanwhile count.
        const LookupScope background(UserManager::sessionContext());
        // The answer counts for the next user, too.
        InterfacePoliceFacadeService::saveInterfacePoliceByBizPoint(point, stay.toString(), {},
                                                                    {PoliceReportQueue::instance(),
                                                                     [done] {
                                                                         isFailureReported = false;
                                                                         takeBack("waiting");
                                                                         done();
                                                                     }},
                                                                    {PoliceReportQueue::instance(), failed});
    });
}

} // namespace

void PoliceReporting::start()
{
    const auto *reports = PoliceReportQueue::instance();
    const auto failed = [](const QString &error) { return Language::text("public_data_upload_fault") + error; };
    QObject::connect(reports, &PoliceReportQueue::failed, qApp, [reports, failed](const QString &error) {
        tell("device", failed(error) + pendingReportsText(reports->pendingCount()));
    });
    QObject::connect(reports, &PoliceReportQueue::rejected, qApp,
                     [reports, failed](const PoliceReport &report, const QString &error) {
                         tell(nameOf(report), failed(report.name + u' ' + error),
                              {{"underway_send", {reports, [] { MasterUtil::resumePoliceReports(); }}},
                               {"close_label", {reports, [report] { MasterUtil::discardPoliceReport(report); }}}});
                     });
    QObject::connect(reports, &PoliceReportQueue::sent, qApp, [](const PoliceReport &report) {
        takeBack("device");
        takeBack(nameOf(report));
    });
    // Reports are kept, and leave when somebody works for their hotel again: another one has its own police system.
    EventLocator::listen(EventTypes::LOGOUT, qApp, [] { PoliceReportQueue::instance()->clear(); });
    EventLocator::listen(EventTypes::SYNC_SUCCESS, qApp, [] {
        isFailureReported = false;
        MasterUtil::resumePoliceReports();
        for (const auto &report : PendingTask::all(serverReportCategory)) {
            const auto what = report.data();
            send(value(what, "point").toString(), value(what, "stay").toDouble());
        }
    });
}

std::function<void()> PoliceReporting::queueReport(const QString &point, Num stay)
{
    reportOf(point, stay).save(QVariantMap{{"point", point}, {"stay", stay.toDouble()}});
    return [=] { send(point, stay); };
}
