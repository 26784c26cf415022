#include "screens/audit/night_audit_client.h"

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
    const int recordsToCheck = step.countNum;
    const bool isComplete = recordsToCheck == 0, preventsClosing = step.isMustZero == u"T";
    if (isComplete)
        return icon("done", Theme::Green);
    return preventsClosing ? icon("warning", Theme::Warning) : icon("info", Theme::TextMuted);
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
    case DayClose::Idle: // the server says that the closing has begun, but it isn't running in this program
        return Language::text("night_audit_begun");
    case DayClose::Running:
        return Language::text("night_audit_doing", dayClose.currentProcessName());
    case DayClose::WaitingToRetry:
        return Language::text("night_audit_waiting");
    case DayClose::Stopped:
        // The second line says that the button "Continue" sends the failed request again.
        return dayClose.errorText() + u'\n' + Language::text("night_audit_again", Language::text("night_audit_go_on"));
    }
    return {};
}

} // namespace

SubNightAuditStep::SubNightAuditStep()
    : bizDate(new QLabel)
    , dg(new Grid({createIconColumn(stepStateIcon),
                   {"descript|descriptEn", "night_audit_step", 190},
                   {"countNum", "night_audit_left" /* "Open" */, 60}}))
    , auditMessageLabel(new QLabel)
{
    setStyleClass(bizDate, "title");
    auditMessageLabel->setWordWrap(true);
    dayClosingActions = createDayClosingActions();
    connect(dg, &Grid::rowSelectionChanged, this, &SubNightAuditStep::stepsOrSelectionChanged);
    // A click on a blocked step fetches the steps again, because the earlier steps may be complete by now.
    connect(dg, &Grid::clicked, this, [this](const QModelIndex &step) {
        if (stepBlockedReason(step.row()).isEmpty())
            return;
        selectStepAfterNextFetch(step.row());
        fetchSteps();
    });
    connect(this, &SubNightAuditStep::stepsOrSelectionChanged, dayClosingActions, &ActionList::refresh);
    connect(this, &SubNightAuditStep::stepsOrSelectionChanged, this, &SubNightAuditStep::updateMessageLabel);
    constexpr int actionColumns = 2;
    Column{noMargin,
           Row{noMargin, "biz_date", bizDate, stretch},
           {dg, 1},
           auditMessageLabel,
           new ActionBar(dayClosingActions, actionColumns)}
        .attachTo(this);
}

ActionList *SubNightAuditStep::createDayClosingActions()
{
    struct DayClosingActionContext
    {
        bool hasStarted; // the closing of the day has begun, here or on another workstation
        bool isBusy;     // this program is closing the day at the moment
        QDateTime day;   // the day that the user is asked to close
    };
    return new ContextActionList<DayClosingActionContext>(
        this,
        {{.caption = "night_audit_close",
          .icon = "audit",
          .isShown = [](const DayClosingActionContext &state) { return !state.hasStarted; },
          .isEnabled = [this](const DayClosingActionContext &) { return canThisWorkstationCloseDay(); },
          .permission = "act!audit",
          .prepare = [this](const DayClosingActionContext &state,
                            const CompletionHandler &proceed) { recheckAndConfirmClosing(state.day, proceed); },
          .execute = [](const DayClosingActionContext &state) { DayClose::instance()->startClosingDay(state.day); }},
         {.caption = "night_audit_go_on",
          .icon = "audit",
          .isShown = &DayClosingActionContext::hasStarted,
          .isEnabled =
              [this](const DayClosingActionContext &state) { return !state.isBusy && canThisWorkstationCloseDay(); },
          .permission = "act!audit",
          // Goes on with the first process that isn't done on the server.
          .execute = [](const DayClosingActionContext &state) { DayClose::instance()->startClosingDay(state.day); }},
         {.caption = "handle_report_again",
          .icon = "rebuild",
          .isShown = [](const DayClosingActionContext &state) { return !state.hasStarted; },
          .permission = "act!retotal",
          .execute =
              [] {
                  constexpr bool letsUserChooseReports = true;
                  NightAuditReBuildReportFlowProcessWnd::open(letsUserChooseReports);
              }},
         createReturnToHomeScreenAction<DayClosingActionContext>()},
        [this] {
            return DayClosingActionContext{hasClosingStarted(), DayClose::instance()->isInProgress(),
                                           DateUtils::bizDate};
        });
}

void SubNightAuditStep::fetchSteps(const Callback<> &next)
{
    const auto handleSteps = latestStepsRequest(
        [this, next](const AuditResultDto &result) { fetchClosingStatusAndShowSteps(result, next); });
    FAuditFacadeService::findAuditStepsForAudit(UserManager::getWorkStationCode(), {contextWhileOpen(), handleSteps},
                                                createFaultMessageCallback(contextWhileOpen()));
}

void SubNightAuditStep::fetchClosingStatusAndShowSteps(const AuditResultDto &result, const Callback<> &next)
{
    const auto handleStatus = [this, result, next](const QString &status) {
        isClosingStartedOnServer = FAuditFacadeService::isDayBeingClosed(status);
        showSteps(result);
        next();
    };
    FAuditFacadeService::findAuditReportStatus({contextWhileOpen(), handleStatus},
                                               createFaultMessageCallback(contextWhileOpen()));
}

void SubNightAuditStep::showSteps(const AuditResultDto &result)
{
    lastStepsReply = result;
    const int requestedIndex = initSelectIndex; // negative if no step was requested
    initSelectIndex = noRequestedStep;
    const auto &newSteps = result.auditSteps;
    dg->setRows(newSteps);
    const auto isIncomplete = [](const AuditStep &step) { return step.countNum > 0; };
    const auto firstIncompleteIndex = int(std::ranges::find_if(newSteps, isIncomplete) - newSteps.begin());
    // For a negative index, value() returns an empty step, which counts as complete.
    const int selectedIndex = isIncomplete(newSteps.value(requestedIndex)) ? requestedIndex : firstIncompleteIndex;
    const bool areAllComplete = selectedIndex == newSteps.size();
    if (!areAllComplete)
        dg->selectRow(selectedIndex);
    Q_EMIT stepsOrSelectionChanged();
}

void SubNightAuditStep::updateMessageLabel()
{
    auto text = lastStepsReply.message;
    // After the closing of the day has started, the progress page shows its errors, so this label doesn't.
    if (text.isEmpty() && !hasClosingStarted())
        text = DayClose::instance()->errorText();
    auditMessageLabel->setText(text);
    auditMessageLabel->setHidden(text.isEmpty());
}

QString SubNightAuditStep::stepBlockedReason(int stepIndex) const
{
    const auto step = firstBlockingStep(steps(), stepIndex);
    return step ? Language::text("night_audit_held" /* "Do this first: {0}" */, stepName(*step)) : QString();
}

// Fetches the steps again before asking for confirmation, because closing the day can't be undone.
void SubNightAuditStep::recheckAndConfirmClosing(const QDateTime &day, const Callback<> &proceed)
{
    selectStepAfterNextFetch(dg->currentIndex().row()); // keeps the selection
    const auto confirmIfPossible = [this, day, proceed] {
        const auto reason = closingBlockedReason();
        if (!reason.isEmpty())
            TheAlert::show(reason);
        else if (!isClosingStartedOnServer && canThisWorkstationCloseDay())
            confirmClosing(day, proceed);
        // Otherwise, a colleague has begun to close the day meanwhile. The screen already shows that.
    };
    fetchSteps({this, confirmIfPossible});
}

void SubNightAuditStep::confirmClosing(const QDateTime &day, const Callback<> &proceed)
{
    auto text = Language::text("night_audit_sure", DateUtils::format(day, isoDateFormat));
    for (const auto &step : steps())
        if (step.countNum > 0) // records that don't prevent the closing
            text += '\n' + stepName(step) + ": " + QString::number(step.countNum);
    const bool isUnusuallyEarly = BusinessDay::isNowBeforeNoonOf(day); // most hotels close the day after midnight
    if (isUnusuallyEarly)
        TheAlert::confirmDefaultNo(text, proceed);
    else
        TheAlert::confirm(text, proceed);
}

NightAuditView::NightAuditView()
    : sna(new SubNightAuditStep)         // the list of steps
    , rightContainer(new QStackedWidget) // the page of the selected step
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
        if (auto *listOfPage = rightContainer->currentWidget()->focusProxy())
            listOfPage->setFocus();
    });
}

void NightAuditView::opened()
{
    sna->bizDate->setText(DateUtils::format(DateUtils::bizDate, isoDateFormat));
    // These signals also arrive while the user is in another screen, because the closing of the day continues in the
    // background.
    const auto *dayClose = DayClose::instance();
    connect(dayClose, &DayClose::progressChanged, this, &NightAuditView::handleClosingProgressChange,
            Qt::UniqueConnection);
    connect(dayClose, &DayClose::finished, this, &NightAuditView::offerReportRebuildAfterClosing, Qt::UniqueConnection);
    const bool keepsSelectedStep = isOpenOver && !sna->hasNewDayStartedSinceOpened;
    if (keepsSelectedStep)
        sna->selectStepAfterNextFetch(sna->dg->currentIndex().row());
    isOpenOver = true;
    sna->hasNewDayStartedSinceOpened = false;
    const bool hasUserAlreadyChosenFocus = isAncestorOf(QApplication::focusWidget());
    if (!hasUserAlreadyChosenFocus)
        sna->dg->setFocus();
    sna->fetchSteps();
}

void NightAuditView::showSelectedStep()
{
    if (sna->hasClosingStarted())
        return showClosingProgress();
    auto *page = preparePage(sna->dg->currentIndex().row());
    const bool hadFocus = rightContainer->isAncestorOf(QApplication::focusWidget());
    const bool hasPageChanged = page != rightContainer->currentWidget();
    rightContainer->setCurrentWidget(page);
    if (hadFocus)
        moveFocusToPage(page, hasPageChanged);
}

// Returns the page for a step, or a message if the user can't work on it here or now.
QWidget *NightAuditView::preparePage(int stepIndex)
{
    const bool isStep = stepIndex >= 0 && stepIndex < sna->steps().size();
    if (!isStep) {
        messageLabel->clear();
        return messageLabel;
    }
    const auto blockedReason = sna->stepBlockedReason(stepIndex);
    if (!blockedReason.isEmpty()) {
        messageLabel->setText(blockedReason);
        return messageLabel;
    }
    auto *page = findOrCreateStepPage(sna->steps()[stepIndex].winName);
    if (page)
        return page;
    messageLabel->setText(Language::text("night_audit_elsewhere"));
    return messageLabel;
}

QWidget *NightAuditView::findOrCreateStepPage(const QString &winName)
{
    if (!stepPages.contains(winName)) {
        const auto selectFirstIncompleteStep = [this] { sna->fetchSteps(); };
        auto *page = createAuditStepPage(winName, {this, selectFirstIncompleteStep});
        stepPages[winName] = page;
        if (page)
            rightContainer->addWidget(page);
    }
    return stepPages[winName];
}

void NightAuditView::moveFocusToPage(QWidget *page, bool hasPageChanged)
{
    auto *focusedWidget = page == messageLabel ? sna->dg : page; // a message can't have the focus
    while (focusedWidget->focusProxy())                          // a page passes the focus on to its list
        focusedWidget = focusedWidget->focusProxy();
    // If an action has completed the previous step, an Enter too many must not open a record of the next step.
    if (hasPageChanged)
        OCContainer::focusAfterAction(focusedWidget);
    else
        focusedWidget->setFocus();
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
    closingProgressBar->setRange(0, int(closingProcesses.size()) + 1); // never full before the day is closed
    closingProgressBar->setValue(currentProcessIndex);
    currentProcessLabel->setText(closingStateText(*dayClose));
    rightContainer->setCurrentWidget(progressPage);
}

void NightAuditView::handleClosingProgressChange()
{
    Q_EMIT sna->stepsOrSelectionChanged(); // updates the actions and the shown page
    if (openFlag() && DayClose::instance()->state() == DayClose::Stopped)
        sna->fetchSteps(); // asks the server again whether the closing has begun
}

// Offers to generate the reports of the closed day: in a window, or in a notice if the user is in another screen.
void NightAuditView::offerReportRebuildAfterClosing()
{
    sna->hasNewDayStartedSinceOpened = !openFlag(); // an open screen is updated at once, by showStepsOfNewDay()
    if (!UserManager::hasRights("act!retotal"))
        return; // only users with the right to generate reports are told that reports are missing
    const auto rebuildReports = [] {
        constexpr bool letsUserChooseReports = false;
        NightAuditReBuildReportFlowProcessWnd::open(letsUserChooseReports);
    };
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
    opened(); // shows the new date, and fetches the steps without keeping the selected one
}

NightAuditClient::NightAuditClient()
    : nightAuditView(new NightAuditView)
{
    Column{noMargin, {nightAuditView, 1}}.attachTo(this);
}
