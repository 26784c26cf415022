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

const char *const policeReportSendTaskCategory = "police/server";

PendingTask pendingPoliceReportTask(const QString &eventCode, Num stayId)
{
    return {policeReportSendTaskCategory, eventCode + stayId.toString()};
}

void sendStoredPoliceReport(const QString &eventCode, Num stayId);

void finishPoliceReport(const PendingTask &task, const QString &eventCode, Num stayId)
{
    task.markDone();
    // If the guest was changed again meanwhile, markDone() has kept the newer report. Otherwise, this does nothing.
    sendStoredPoliceReport(eventCode, stayId);
}

void handlePoliceReportFailure(const PendingTask &task, const QString &eventCode, Num stayId, const Fault &fault)
{
    task.releaseClaim(); // another process of the program may send it now
    if (!task.isOfCurrentHotel())
        return; // the report is sent after the next login at its hotel
    const bool isRefusedByServer = fault.kind == Fault::Business;
    if (isRefusedByServer) {
        finishPoliceReport(task, eventCode, stayId); // it would only be refused again
        showPoliceReportNotice("refused " + eventCode + stayId.toString(), faultText(fault));
        return;
    }
    const bool isProgramLocked = fault.kind == Fault::NoSession;
    if (!isProgramLocked && !wasPoliceReportFailureShown) {
        wasPoliceReportFailureShown = true;
        // For a lost reply, faultText() would ask the user to check the result. The program itself sends it again.
        const auto reason = fault.isReplyLost() ? QString() : faultText(fault);
        // Begins with a line break, which is removed below if there is no reason.
        const auto waitingReports = pendingReportsText(PendingTask::all(policeReportSendTaskCategory).size());
        showPoliceReportNotice("waiting", (reason + waitingReports).trimmed());
    }
    PendingTask::retryLater([=] { sendStoredPoliceReport(eventCode, stayId); });
}

void sendStoredPoliceReport(const QString &eventCode, Num stayId)
{
    const auto task = pendingPoliceReportTask(eventCode, stayId);
    const auto handleSuccess = [=] {
        wasPoliceReportFailureShown = false;
        removePoliceReportNotice("waiting");
        finishPoliceReport(task, eventCode, stayId);
    };
    const auto handleFailure = [=](const Fault &fault) { handlePoliceReportFailure(task, eventCode, stayId, fault); };
    // Does nothing if no report is stored any more. If another process is sending it, waits for that.
    task.runAfterClaiming([=] {
        // Sends the report in the background, so that the user can continue typing.
        const LookupScope background(UserManager::sessionContext());
        // The callbacks don't belong to the session, because the reply must also be handled after a logout.
        const auto *owner = PoliceReportQueue::instance();
        InterfacePoliceFacadeService::saveInterfacePoliceByBizPoint(eventCode, stayId.toString(),
                                                                    {owner, handleSuccess}, {owner, handleFailure});
    });
}

void resumePoliceReportsToServer()
{
    for (const auto &task : PendingTask::all(policeReportSendTaskCategory)) {
        const auto data = task.data();
        const auto eventCode = value(data, "point").toString();
        const Num stayId = value(data, "stay").toDouble();
        sendStoredPoliceReport(eventCode, stayId);
    }
}

// Returns the name of the notice for a report that is sent directly to the police system. It contains the id of the
// stay instead of the guest's name, since the name may be corrected later.
QString directPoliceReportNoticeName(const PoliceReport &report)
{
    const auto &checkInOrCheckOut = report.flag;
    return "device " + checkInOrCheckOut + report.masterId;
}

// Offers to send the report again, or to close the notice and discard the report.
void showDirectPoliceReportFailure(const PoliceReport &report, const QString &error)
{
    const auto *owner = PoliceReportQueue::instance();
    // Also sends all other waiting reports again.
    const Callback<> sendAgain{owner, [] { MasterUtil::resumePoliceReports(); }};
    const Callback<> discard{owner, [report] { MasterUtil::discardPoliceReport(report); }};
    showPoliceReportNotice(directPoliceReportNoticeName(report),
                           Language::text("public_data_upload_fault") + report.name + u' ' + error,
                           {{"underway_send", sendAgain}, {"close_label", discard}});
}

void showPoliceSystemUnreachable(const QString &error)
{
    showPoliceReportNotice("device", Language::text("public_data_upload_fault") + error +
                                         pendingReportsText(PoliceReportQueue::instance()->pendingCount()));
}

void removeDirectPoliceReportNotices(const PoliceReport &report)
{
    removePoliceReportNotice("device");
    removePoliceReportNotice(directPoliceReportNoticeName(report));
}

} // namespace

void PoliceReporting::start()
{
    const auto *reports = PoliceReportQueue::instance();
    QObject::connect(reports, &PoliceReportQueue::systemUnreachable, qApp, showPoliceSystemUnreachable);
    QObject::connect(reports, &PoliceReportQueue::reportFailed, qApp, showDirectPoliceReportFailure);
    QObject::connect(reports, &PoliceReportQueue::reportSent, qApp, removeDirectPoliceReportNotices);
    // Clears the queue at a logout, because the next user may work for another hotel with another police system. The
    // reports remain stored, and are sent after the next login at their hotel.
    EventLocator::listen(EventTypes::LOGOUT, qApp, [] { PoliceReportQueue::instance()->clear(); });
    EventLocator::listen(EventTypes::SYNC_SUCCESS /* after each login */, qApp, [] {
        wasPoliceReportFailureShown = false;
        MasterUtil::resumePoliceReports(); // those that are sent directly to the police system
        resumePoliceReportsToServer();
    });
}

std::function<void()> PoliceReporting::storeReportAndReturnSender(const QString &eventCode, Num stayId)
{
    pendingPoliceReportTask(eventCode, stayId).save(QVariantMap{{"point", eventCode}, {"stay", stayId.toDouble()}});
    return [=] { sendStoredPoliceReport(eventCode, stayId); }; // the caller may upload the guest's photo first
}
