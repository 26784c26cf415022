/*
 * Generates the reports of the night audit again and shows how far that has got. The static open()
 * checks the user's right and that no other rebuild is going on, then creates the progress window,
 * which starts its ReportRebuild once it has opened. Signals of that object drive the rest:
 * progress refills the list, bar and label, and the result decides whether the window closes,
 * stays, or gives way to the selection window. The selection window stores the user's choice on
 * the server and then calls open() again, so control can go round between the two windows.
 */
#include "screens/audit/rebuild_reports.h"

#include "app/rights.h"
#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "hotel/audit/audit_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "ui/grids/grid.h"
#include "ui/panels/fault_message.h"

#include <QLabel>
#include <QProgressBar>

namespace {

// Lets the user select the reports to generate again.
class NightAuditReBuildReportChooseWnd : public AbstractWnd
{
public:
    NightAuditReBuildReportChooseWnd()
        : AbstractWnd("handle_report_again")
        , dg(new Grid(
              {{"isRebuild", "", 50, GridColumn::CheckBox}, {"descript|descriptEn", "night_audit_report", 300}}))
    {
        dg->setMinimumSize(Theme::size(420), Theme::size(260));
        Column{dg,
               Row{noMargin, createPushButton("all_choose", this, [this] { selectAll(); }),
                   createPushButton("inverse_choose", this, [this] { invertSelection(); }), stretch},
               createOkCancelButtons([this] { saveSelectionAndRebuild(); })}
            .attachTo(content());
    }

    void opened() override
    {
        FAuditFacadeService::findAuditProcessesForAllReport(
            UserManager::getWorkStationCode(),
            {contextWhileOpen(), [this](const QList<AuditProcess> &processes) { dg->setRows(processes); }});
    }

private:
    void selectAll()
    {
        // This list is a copy, so the grid shows the change only after setRows() below. The rows
        // in the grid are the only place where this window keeps the selection.
        auto reports = dg->rows<AuditProcess>();
        for (auto &report : reports)
            report.isRebuild = "T";
        dg->setRows(reports);
    }
    void invertSelection()
    {
        auto reports = dg->rows<AuditProcess>();
        for (auto &report : reports)
            report.isRebuild = report.isRebuild == u"T" ? "F" : "T";
        dg->setRows(reports);
    }
    // Tells the server which reports the user has selected, and then generates them.
    void saveSelectionAndRebuild()
    {
        // Runs only when the server has answered, because the rebuild would otherwise start before
        // the new selection is stored.
        const auto startRebuild = [this] {
            dismiss();
            constexpr bool letsUserChooseReports = true; // opens this window again if the user has selected none
            NightAuditReBuildReportFlowProcessWnd::open(letsUserChooseReports);
        };
        // Despite its name, this request also stores which reports are selected.
        FAuditFacadeService::updateAuditProcessesOrder(dg->rows<AuditProcess>(), {contextWhileOpen(), startRebuild});
    }

    Grid *const dg;
};

// A QPointer becomes null by itself when the window is destroyed, so no code here has to reset it.
QPointer<NightAuditReBuildReportFlowProcessWnd> hasOne; // the open window, or null

bool isProcessDone(const QVariant &row) { return value(row, "isDone") == QVariant("T"); }

QVariant processDurationText(const QVariant &row)
{
    // An unfinished process gets an empty text, even if its row already has a duration.
    return isProcessDone(row) ? ReportRebuild::formatDuration(value(row, "duration").toInt()) : QString();
}

// The current index must be within the list of processes, because the text reads that entry unless
// the rebuild is waiting to retry. showRebuildProgress() checks this before the call.
QString rebuildProgressText(const ReportRebuild &rebuild)
{
    const auto remainingTime = ReportRebuild::formatDuration(rebuild.remainingSeconds());
    const int secondsUntilRetry = rebuild.secondsUntilRetry(); // 0 if the server is working
    if (secondsUntilRetry > 0)
        return Language::text("night_audit_waits", ReportRebuild::formatDuration(secondsUntilRetry), remainingTime);
    const auto &report = rebuild.processes()[rebuild.currentProcessIndex()];
    return Language::text("handling_colon" /* "Processing" */) +
           LanguageUtil::localizedName(report.descript, report.descriptEn) + '\n' +
           Language::text("night_audit_remaining", remainingTime);
}

} // namespace

// Returns null if the user lacks the right, if the window is already open, or if a rebuild is
// running, so callers can't rely on getting a window.
Popup *NightAuditReBuildReportFlowProcessWnd::open(bool chooseFlag)
{
    if (!UserManager::hasRights("act!retotal")) {
        TheAlert::show(Language::text("no_handle_report_again_permission"));
        return nullptr;
    }
    const bool isWindowOpen = !hasOne.isNull();
    if (isWindowOpen)
        return nullptr;
    // At this point no progress window exists, so this catches a rebuild that runs without one.
    if (ReportRebuild::isProcessRunning()) {
        showToast(Language::text("night_audit_busy"), ToastKind::Error);
        return nullptr;
    }
    hasOne = new NightAuditReBuildReportFlowProcessWnd(chooseFlag);
    hasOne->AbstractWnd::open(); // not the static function of the same name
    return hasOne;
}

// Outside the unnamed namespace because the progress page of the night audit uses this column too.
GridColumn createProcessStartTimeColumn()
{
    return {.field = "startTime",
            .title = "night_audit_started",
            .width = 100,
            .format = "JJ:NN:SS", // hours, minutes and seconds
            .text = [](const QVariant &row) {
                // A process that isn't done gives a null date, so its start time appears only once
                // it has finished.
                return isProcessDone(row) ? value(row, "startTime").toDateTime() : QDateTime();
            }};
}

NightAuditReBuildReportFlowProcessWnd::NightAuditReBuildReportFlowProcessWnd(bool chooseFlag)
    : AbstractWnd("handle_report_again")
    , chooseFlag(chooseFlag)
    , rebuild(new ReportRebuild(this))
    , dg(new Grid({{"descript|descriptEn", "night_audit_report", 220},
                   createProcessStartTimeColumn(),
                   {.field = "duration", .title = "night_audit_took", .width = 90, .text = processDurationText}}))
    , progressBarLabel(new QLabel)
    , progressBar(new QProgressBar)
{
    dg->setFocusPolicy(Qt::NoFocus); // the list only shows the progress
    // Together with the missing focus, this keeps the user from moving the selection, which marks
    // the current process.
    dg->setAttribute(Qt::WA_TransparentForMouseEvents);
    dg->setMinimumSize(Theme::size(440), Theme::size(220));
    progressBarLabel->setWordWrap(true);
    auto *closeButton = createPushButton("close_label", this, [this] { handleCloseRequest(); });
    focusWhenOpened(closeButton);
    Column{dg, progressBarLabel, progressBar, Row{noMargin, stretch, closeButton}}.attachTo(content());
    // Both signals are connected before opened() starts the rebuild, so not even an immediate
    // result is missed.
    connect(rebuild, &ReportRebuild::progressChanged, this,
            &NightAuditReBuildReportFlowProcessWnd::showRebuildProgress);
    connect(rebuild, &ReportRebuild::finishedWithResult, this,
            &NightAuditReBuildReportFlowProcessWnd::handleRebuildResult);
}

void NightAuditReBuildReportFlowProcessWnd::opened() { rebuild->start(); }

void NightAuditReBuildReportFlowProcessWnd::handleCloseRequest()
{
    dismiss();
    Views::openClient(StaticConst::CLIENT_HOME);
}

void NightAuditReBuildReportFlowProcessWnd::showRebuildProgress()
{
    const auto &rows = rebuild->processes();
    const int currentProcessIndex = rebuild->currentProcessIndex();
    dg->setRows(rows);
    // The bar keeps the default range of QProgressBar, 0 to 100, which suits a percentage.
    progressBar->setValue(rebuild->progressPercent());
    // With 5 processes, the indexes 0 to 4 select a row and show a text, while 5 means that none
    // is current and clears the label. An empty list ends here too.
    if (currentProcessIndex >= rows.size())
        return progressBarLabel->clear();
    dg->selectRow(currentProcessIndex);
    progressBarLabel->setText(rebuildProgressText(*rebuild));
}

void NightAuditReBuildReportFlowProcessWnd::handleRebuildResult(ReportRebuild::Result result,
                                                                const QDateTime &finishedAt, const Fault &fault)
{
    const auto closeWithMessage = [this](const char *text) {
        dismiss();
        TheAlert::show(Language::text(text));
    };
    // Runs after the user has answered the fault message. If processes were already listed, the
    // window stays open and still shows how far the rebuild got.
    const auto closeWindowIfEmpty = [this](TheAlert::Button) {
        const bool hasFailedBeforeListingReports = rebuild->processes().isEmpty();
        if (hasFailedBeforeListingReports)
            dismiss();
    };
    constexpr QWidget *noParent = nullptr;
    switch (result) {
    case ReportRebuild::RefusedByServer:
        return closeWithMessage("unlawfulness_and_close"); // "Reports can't be rebuilt now"
    case ReportRebuild::AuditInProgress:
        return closeWithMessage("night_auditing_canot_handle_report");
    case ReportRebuild::NothingToRebuild:
        // This window has to go first, because open() does nothing while hasOne is set, and the
        // selection window calls it after saving. Without chooseFlag, the window just closes
        // without a message.
        dismiss();
        if (chooseFlag) // the user can select reports that are already correct
            (new NightAuditReBuildReportChooseWnd)->open();
        return;
    case ReportRebuild::Failed:
        progressBarLabel->setText(faultText(fault));
        MivoUtil::showFaultMessage(fault, noParent, {this, closeWindowIfEmpty});
        return;
    case ReportRebuild::Completed:
        // The window stays open behind the message, with its finished list, until the user has
        // answered.
        TheAlert::showThen(Language::text("night_auditing_report_success") +
                               DateUtils::format(finishedAt, DateUtils::timeformat),
                           {this, [this](TheAlert::Button) { dismiss(); }});
    }
}
