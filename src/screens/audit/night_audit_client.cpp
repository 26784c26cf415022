#include "screens/audit/night_audit_client.h"

#include "app/main_window_dependencies.h"
#include "app/records/action_views.h"
#include "app/records/selected_row_actions.h"
#include "app/window/notice_bar.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/audit_service.h"
#include "hotel/audit/business_day.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "screens/audit/audit_steps.h"
#include "screens/audit/rebuild_reports.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/icon.h"

#include <QApplication>
#include <QLabel>
#include <QProgressBar>

namespace {

QString stepName(const AuditStep &step) { return LanguageUtil::localizedName(step.descript, step.descriptEn); }

QIcon stepStateIcon(const QVariant &row)
{
    const auto step = toRecord<AuditStep>(row);
    if (step.countNum == 0)
        return icon("done", Theme::Green);
    return step.isMustZero == u"T" ? icon("warning", Theme::Warning) : icon("info", Theme::TextMuted);
}

GridColumn createIconColumn(std::function<QIcon(const QVariant &row)> icon)
{
    return {.width = 30, .text = [](const QVariant &) { return QString(); }, .icon = std::move(icon)};
}

QIcon finishedProcessIcon(const QVariant &row)
{
    return value(row, "isDone") == QVariant("T") ? icon("done", Theme::Green) : QIcon();
}

QString closingStateText(const DayClose &dayClose)
{
    switch (dayClose.state()) {
    case DayClose::Idle:
        return Language::text("night_audit_begun");
    case DayClose::Running:
        return Language::text("night_audit_doing", dayClose.currentProcessName());
    case DayClose::WaitingToRetry:
        return Language::text("night_audit_waiting");
    case DayClose::Stopped:
        return dayClose.errorText() + u'\n' + Language::text("night_audit_again", Language::text("night_audit_go_on"));
    }
    return {};
}

constexpr bool letsUserChooseReports = true; // for openReportRebuild()

} // namespace

SubNightAuditStep::SubNightAuditStep()
    : bizDate(new QLabel)
    , dg(new Grid({createIconColumn(stepStateIcon),
                   {"descript|descriptEn", "night_audit_step", 190},
                   {"countNum", "night_audit_left", 60}}))
    , auditMessageLabel(new QLabel)
{
    setStyleClass(bizDate, "title");
    auditMessageLabel->setWordWrap(true);
    struct DayClosingActionContext
    {
        bool hasStarted, isBusy;
        QDateTime day; // the day that the user is asked to close
    };
    dayClosingActions = new ContextActionList<DayClosingActionContext>(
        this,
        {{.caption = "night_audit_close",
          .icon = "audit",
          .isShown = [](const DayClosingActionContext &state) { return !state.hasStarted; },
          .isEnabled = [this](const DayClosingActionContext &) { return lastStepsReply.flag == AuditResultDto::OWNER; },
          .permission = "act!audit",
          .prepare = [this](const DayClosingActionContext &state,
                            const CompletionHandler &proceed) { recheckAndConfirmClosing(state.day, proceed); },
          .execute = [](const DayClosingActionContext &state) { dayCloseInstance()->startClosingDay(state.day); }},
         {.caption = "night_audit_go_on",
          .icon = "audit",
          .isShown = &DayClosingActionContext::hasStarted,
          .isEnabled =
              [this](const DayClosingActionContext &state) {
                  return !state.isBusy && lastStepsReply.flag == AuditResultDto::OWNER;
              },
          .permission = "act!audit",
          .execute = [](const DayClosingActionContext &state) { dayCloseInstance()->startClosingDay(state.day); }},
         {.caption = "handle_report_again",
          .icon = "rebuild",
          .isShown = [](const DayClosingActionContext &state) { return !state.hasStarted; },
          .permission = "act!retotal",
          .execute = [] { mainWindowDependencies.openReportRebuild(letsUserChooseReports); }},
         createReturnToHomeScreenAction<DayClosingActionContext>()},
        [this] {
            return DayClosingActionContext{hasClosingStarted(), dayCloseInstance()->isInProgress(), DateUtils::bizDate};
        });
    connect(dg, &Grid::rowSelectionChanged, this, &SubNightAuditStep::stepsOrSelectionChanged);
    // A click on a blocked step fetches the steps again, because the earlier steps may be complete by now.
    connect(dg, &Grid::clicked, this, [this](const QModelIndex &step) {
        if (stepBlockedReason(step.row()).isEmpty())
            return;
        initSelectIndex = step.row();
        fetchSteps();
    });
    connect(this, &SubNightAuditStep::stepsOrSelectionChanged, dayClosingActions, &ActionList::refresh);
    connect(this, &SubNightAuditStep::stepsOrSelectionChanged, this, &SubNightAuditStep::updateMessageLabel);
    Column{noMargin,
           Row{noMargin, "biz_date", bizDate, stretch},
           {dg, 1},
           auditMessageLabel,
           new ActionBar(dayClosingActions, 2)}
        .attachTo(this);
}

void SubNightAuditStep::fetchSteps(const Callback<> &next)
{
    const auto handleFault = createFaultMessageCallback(contextWhileOpen());
    const auto handleSteps = latestStepsRequest([this, handleFault, next](const AuditResultDto &result) {
        FAuditFacadeService::findAuditReportStatus({contextWhileOpen(),
                                                    [this, result, next](const QString &status) {
                                                        isClosingStartedOnServer =
                                                            FAuditFacadeService::isDayBeingClosed(status);
                                                        showSteps(result);
                                                        next();
                                                    }},
                                                   handleFault);
    });
    FAuditFacadeService::findAuditStepsForAudit(UserManager::getWorkStationCode(), {contextWhileOpen(), handleSteps},
                                                handleFault);
}

void SubNightAuditStep::showSteps(const AuditResultDto &result)
{
    lastStepsReply = result;
    const int preselectedIndex = std::exchange(initSelectIndex, -1);
    dg->setRows(result.auditSteps);
    const auto isIncomplete = [](const AuditStep &step) { return step.countNum > 0; };
    const auto firstIncomplete = std::ranges::find_if(result.auditSteps, isIncomplete) - result.auditSteps.begin();
    const int index = isIncomplete(result.auditSteps.value(preselectedIndex)) ? preselectedIndex : int(firstIncomplete);
    if (index < result.auditSteps.size())
        dg->selectRow(index);
    Q_EMIT stepsOrSelectionChanged();
}

void SubNightAuditStep::updateMessageLabel()
{
    // After the closing of the day has started, the progress page shows its errors, so this label doesn't.
    const auto text = lastStepsReply.message.isEmpty() && !hasClosingStarted() ? dayCloseInstance()->errorText()
                                                                               : lastStepsReply.message;
    auditMessageLabel->setText(text);
    auditMessageLabel->setHidden(text.isEmpty());
}

QString SubNightAuditStep::stepBlockedReason(int stepIndex) const
{
    const auto step = firstBlockingStep(steps(), stepIndex);
    return step ? Language::text("night_audit_held", stepName(*step)) : QString();
}

// Fetches the steps again before asking for confirmation, because closing the day can't be undone.
void SubNightAuditStep::recheckAndConfirmClosing(const QDateTime &day, const Callback<> &proceed)
{
    initSelectIndex = dg->currentIndex().row();
    fetchSteps({this, [this, day, proceed] {
                    if (const auto reason = stepBlockedReason(int(steps().size())); !reason.isEmpty())
                        TheAlert::show(reason);
                    else if (!isClosingStartedOnServer && lastStepsReply.flag == AuditResultDto::OWNER)
                        confirmClosing(day, proceed);
                }});
}

void SubNightAuditStep::confirmClosing(const QDateTime &day, const Callback<> &proceed)
{
    auto text = Language::text("night_audit_sure", DateUtils::format(day, isoDateFormat));
    for (const auto &step : steps())
        if (step.countNum > 0)
            text += '\n' + stepName(step) + ": " + QString::number(step.countNum);
    if (BusinessDay::isNowBeforeNoonOf(day))
        TheAlert::confirmDefaultNo(text, proceed);
    else
        TheAlert::confirm(text, proceed);
}

NightAuditView::NightAuditView()
    : sna(new SubNightAuditStep)
    , rightContainer(new QStackedWidget)
    , messageLabel(new QLabel)
    , progressPage(createProgressPage())
{
    messageLabel->setWordWrap(true);
    messageLabel->setAlignment(Qt::AlignCenter);
    setStyleClass(messageLabel, "muted");
    rightContainer->addWidget(messageLabel);
    rightContainer->addWidget(progressPage);
    Row{{sna, 1}, {rightContainer, 2}}.attachTo(this);
    connect(sna, &SubNightAuditStep::stepsOrSelectionChanged, this, &NightAuditView::showSelectedStep);
    connect(sna->dg, &Grid::rowActivated, this, [this] {
        // A step that must wait for an earlier one has only a message, so the focus stays in the list of steps.
        if (auto *records = rightContainer->currentWidget()->focusProxy())
            records->setFocus();
    });
}

void NightAuditView::opened()
{
    sna->bizDate->setText(DateUtils::format(DateUtils::bizDate, isoDateFormat));
    // Connects the signals here, because each login has its own instance of DayClose. They also arrive while the user
    // is in another screen, because the closing of the day continues in the background.
    const auto *dayClose = DayClose::instance();
    connect(dayClose, &DayClose::progressChanged, this, &NightAuditView::handleClosingProgressChange,
            Qt::UniqueConnection);
    connect(dayClose, &DayClose::finished, this, &NightAuditView::offerReportRebuildAfterClosing, Qt::UniqueConnection);
    if (isOpenOver) {
        if (!sna->hasNewDayStartedSinceOpened)
            sna->initSelectIndex = sna->dg->currentIndex().row();
        sna->hasNewDayStartedSinceOpened = false;
    }
    isOpenOver = true;
    if (!isAncestorOf(QApplication::focusWidget()))
        sna->dg->setFocus();
    sna->fetchSteps();
}

void NightAuditView::showSelectedStep()
{
    if (sna->hasClosingStarted())
        return showClosingProgress();
    const int stepIndex = sna->dg->currentIndex().row();
    QWidget *page = messageLabel;
    if (stepIndex < 0 || stepIndex >= sna->steps().size()) {
        messageLabel->clear();
    } else if (const auto reason = sna->stepBlockedReason(stepIndex); !reason.isEmpty()) {
        messageLabel->setText(reason);
    } else {
        const auto name = sna->steps()[stepIndex].winName;
        if (!stepPages.contains(name)) {
            stepPages[name] = createAuditStepPage(name, {this, [this] { sna->fetchSteps(); }});
            if (stepPages[name])
                rightContainer->addWidget(stepPages[name]);
        }
        if (stepPages[name])
            page = stepPages[name];
        else
            messageLabel->setText(Language::text("night_audit_elsewhere"));
    }
    const bool hadFocus = rightContainer->isAncestorOf(QApplication::focusWidget());
    const bool isSamePage = page == rightContainer->currentWidget();
    rightContainer->setCurrentWidget(page);
    if (!hadFocus)
        return;
    auto *list = page == messageLabel ? sna->dg : page;
    while (list->focusProxy())
        list = list->focusProxy();
    // If an action has completed the previous step, an Enter too many must not open a record of the next step.
    if (isSamePage)
        list->setFocus();
    else
        OCContainer::focusAfterAction(list);
}

QWidget *NightAuditView::createProgressPage()
{
    auto *page = new QWidget;
    closingProcessGrid = new Grid({createIconColumn(finishedProcessIcon),
                                   {"descript|descriptEn", "night_audit_process", 220},
                                   createProcessStartTimeColumn()});
    closingProcessGrid->setFocusPolicy(Qt::NoFocus);
    currentProcessLabel = new QLabel;
    currentProcessLabel->setWordWrap(true);
    closingProgressBar = new QProgressBar;
    Column{noMargin, {closingProcessGrid, 1}, currentProcessLabel, closingProgressBar}.attachTo(page);
    return page;
}

void NightAuditView::showClosingProgress()
{
    const auto *dayClose = DayClose::instance();
    const auto &closingProcesses = dayClose->processes();
    const int currentProcessIndex = dayClose->currentProcessIndex();
    closingProcessGrid->setRows(closingProcesses);
    if (currentProcessIndex < closingProcesses.size())
        closingProcessGrid->selectRow(currentProcessIndex);
    closingProgressBar->setRange(0, int(closingProcesses.size()) + 1);
    closingProgressBar->setValue(currentProcessIndex);
    currentProcessLabel->setText(closingStateText(*dayClose));
    rightContainer->setCurrentWidget(progressPage);
}

void NightAuditView::handleClosingProgressChange()
{
    Q_EMIT sna->stepsOrSelectionChanged();
    if (openFlag() && DayClose::instance()->state() == DayClose::Stopped)
        sna->fetchSteps(); // fetches the progress of the closing
}

// Offers to generate the reports of the closed day: in a window, or in a notice if the user is in another screen.
void NightAuditView::offerReportRebuildAfterClosing()
{
    sna->hasNewDayStartedSinceOpened = !openFlag();
    if (!UserManager::hasRights("act!retotal"))
        return; // only users with the right to generate reports are told that reports are missing
    const auto rebuildReports = [] { mainWindowDependencies.openReportRebuild(!letsUserChooseReports); };
    if (openFlag())
        rebuildReports();
    else
        NoticeBar::showNotice("reports", Language::text("night_audit_reports"),
                              {{"okLabel", {this, rebuildReports}}, {"notice_later"}});
}

// Shows the steps of the new day. The previous day may have been closed on another workstation.
void NightAuditView::showStepsOfNewDay()
{
    sna->hasNewDayStartedSinceOpened = true;
    opened();
}

NightAuditClient::NightAuditClient()
    : nightAuditView(new NightAuditView)
{
    Column{noMargin, {nightAuditView, 1}}.attachTo(this);
}
