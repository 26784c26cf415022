#include "app/police_reporting.h"

#include "app/window/notice_bar.h"
#include "device/police_report_queue.h"
#include "hotel/calls/pending_task.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "ui/panels/fault_message.h"

#include <QApplication>

namespace {

bool wasPoliceReportFailureShown = false; // whether the user has been informed that reports can't be sent at the moment

QString pendingReportsText(qsizetype count) { return u'\n' + Language::text("police_reports_wait", count); }

// Shows a notice instead of a dialog, because a dialog would interrupt a user who is already entering the next guest.
void showPoliceReportNotice(const QString &name, const QString &text, const QList<NoticeBar::Answer> &answers = {})
{
    NoticeBar::showNotice("police " + name, text, answers);
}

void removePoliceReportNotice(const QString &name) { NoticeBar::removeNotice("police " + name); }

// Returns the name of the notice for a report. It contains the id of the stay instead of the guest's name, since the
// name may be corrected later.
QString policeReportNoticeKey(const PoliceReport &report) { return "device " + report.flag + report.masterId; }

const char *const policeReportSendTaskCategory = "police/server";

PendingTask pendingPoliceReportTask(const QString &eventCode, Num stay)
{
    return {policeReportSendTaskCategory, eventCode + stay.toString()};
}

void sendPoliceReportToServer(const QString &eventCode, Num stay)
{
    const auto task = pendingPoliceReportTask(eventCode, stay);
    const auto done = [=] {
        task.markDone();
        sendPoliceReportToServer(eventCode, stay); // sends another report if the guest was changed again meanwhile
    };
    const auto failed = [=](const Fault &fault) {
        task.releaseClaim();
        if (!task.isOfCurrentHotel())
            return; // the report is sent after the next login at its hotel
        if (fault.kind == Fault::Business) {
            done();
            return showPoliceReportNotice("refused " + eventCode + stay.toString(), faultText(fault));
        }
        // Doesn't show a notice while the program is locked. If only the reply was lost, the notice contains no reason.
        const auto reason = fault.isReplyLost() ? QString() : faultText(fault);
        if (fault.kind != Fault::NoSession && !wasPoliceReportFailureShown) {
            wasPoliceReportFailureShown = true;
            showPoliceReportNotice(
                "waiting",
                (reason + pendingReportsText(PendingTask::all(policeReportSendTaskCategory).size())).trimmed());
        }
        PendingTask::retryLater([=] { sendPoliceReportToServer(eventCode, stay); });
    };
    task.runAfterClaiming([=] {
        // Runs in the background, so that the user can continue typing.
        const LookupScope background(UserManager::sessionContext());
        // The callbacks belong to the queue, not to the session, because the reply must also be handled after a logout.
        InterfacePoliceFacadeService::saveInterfacePoliceByBizPoint(eventCode, stay.toString(),
                                                                    {PoliceReportQueue::instance(),
                                                                     [done] {
                                                                         wasPoliceReportFailureShown = false;
                                                                         removePoliceReportNotice("waiting");
                                                                         done();
                                                                     }},
                                                                    {PoliceReportQueue::instance(), failed});
    });
}

} // namespace

void PoliceReporting::start()
{
    const auto *reports = PoliceReportQueue::instance();
    const auto failureText = [](const QString &error) { return Language::text("public_data_upload_fault") + error; };
    QObject::connect(
        reports, &PoliceReportQueue::systemUnreachable, qApp, [reports, failureText](const QString &error) {
            showPoliceReportNotice("device", failureText(error) + pendingReportsText(reports->pendingCount()));
        });
    QObject::connect(reports, &PoliceReportQueue::reportFailed, qApp,
                     [reports, failureText](const PoliceReport &report, const QString &error) {
                         showPoliceReportNotice(
                             policeReportNoticeKey(report), failureText(report.name + u' ' + error),
                             {{"underway_send", {reports, [] { MasterUtil::resumePoliceReports(); }}},
                              {"close_label", {reports, [report] { MasterUtil::discardPoliceReport(report); }}}});
                     });
    QObject::connect(reports, &PoliceReportQueue::reportSent, qApp, [](const PoliceReport &report) {
        removePoliceReportNotice("device");
        removePoliceReportNotice(policeReportNoticeKey(report));
    });
    // Clears the queue at a logout, because the next user may work for another hotel with another police system. The
    // reports remain stored, and are sent after the next login at their hotel.
    EventLocator::listen(EventTypes::LOGOUT, qApp, [] { PoliceReportQueue::instance()->clear(); });
    EventLocator::listen(EventTypes::SYNC_SUCCESS, qApp, [] {
        wasPoliceReportFailureShown = false;
        MasterUtil::resumePoliceReports();
        for (const auto &task : PendingTask::all(policeReportSendTaskCategory)) {
            const auto data = task.data();
            sendPoliceReportToServer(value(data, "point").toString(), value(data, "stay").toDouble());
        }
    });
}

std::function<void()> PoliceReporting::storeReportAndReturnSender(const QString &eventCode, Num stay)
{
    pendingPoliceReportTask(eventCode, stay).save(QVariantMap{{"point", eventCode}, {"stay", stay.toDouble()}});
    return [=] { sendPoliceReportToServer(eventCode, stay); };
}
