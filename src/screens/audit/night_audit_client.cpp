#include "screens/audit/night_audit_client.h"

#include "app/records/action_views.h"
#include "app/records/list_actions.h"
#include "app/window/notice_bar.h"
#include "app/window_hooks.h"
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

QIcon stateIcon(const QVariant &row)
{
    const auto step = toRecord<AuditStep>(row);
    return step.countNum == 0        ? icon("done", Theme::Green)
           : step.isMustZero == u"T" ? icon("warning", Theme::Warning)
                                     : icon("info", Theme::TextMuted);
}

GridColumn iconColumn(std::function<QIcon(const QVariant &row)> icon)
{
    return {.width = 30, .text = [](const QVariant &) { return QString(); }, .icon = std::move(icon)};
}

QIcon doneIcon(const QVariant &row)
{
    return value(row, "isDone") == QVariant("T") ? icon("done", Theme::Green) : QIcon();
}

QString formatText(const char *text, const QString &argument)
{
    return LanguageUtil::getMessage(Language::text(text), argument);
}

} // namespace

SubNightAuditStep::SubNightAuditStep()
    : bizDate(new QLabel)
    , dg(new Grid({iconColumn(stateIcon),
                   {"descript|descriptEn", "night_audit_step", 190},
                   {"countNum", "night_audit_left", 60}}))
    , noteLabel(new QLabel)
{
    setStyleClass(bizDate, "title");
    noteLabel->setWordWrap(true);
    struct ClosingState
    {
        bool hasStarted, isBusy;
        QDateTime day; // the day that the user is asked to close
    };
    actions = new Actions<ClosingState>(
        this,
        {{.caption = "night_audit_close",
          .icon = "audit",
          .isShown = [](const ClosingState &state) { return !state.hasStarted; },
          .isEnabled = [this](const ClosingState &) { return auditState.flag == AuditResultDto::OWNER; },
          .permission = "act!audit",
          .prepare = [this](const ClosingState &state,
                            const CompletionHandler &proceed) { recheckAndConfirm(state.day, proceed); },
          .call = [](const ClosingState &state, const CompletionHandler &) { dayClose()->run(state.day); }},
         {.caption = "night_audit_go_on",
          .icon = "audit",
          .isShown = [](const ClosingState &state) { return state.hasStarted; },
          .isEnabled =
              [this](const ClosingState &state) { return !state.isBusy && auditState.flag == AuditResultDto::OWNER; },
          .permission = "act!audit",
          .call = [](const ClosingState &state, const CompletionHandler &) { dayClose()->run(state.day); }},
         {.caption = "handle_report_again",
          .icon = "rebuild",
          .isShown = [](const ClosingState &state) { return !state.hasStarted; },
          .permission = "act!retotal",
          .call = [](const ClosingState &, const CompletionHandler &) { windowHooks.rebuildReports(true); }},
         quitAction<ClosingState>()},
        [this] {
            return ClosingState{hasClosingStarted(), dayClose()->isInProgress(), DateUtils::bizDate};
        });
    connect(dg, &Grid::rowsSelected, this, &SubNightAuditStep::changed);
    // A click on a blocked step fetches the steps again, because the earlier steps may be complete by now.
    connect(dg, &Grid::clicked, this, [this](const QModelIndex &step) {
        if (blockedReason(step.row()).isEmpty())
            return;
        initSelectIndex = step.row();
        initialise();
    });
    connect(this, &SubNightAuditStep::changed, actions, &ActionList::refresh);
    Column{noMargin, Row{noMargin, "biz_date", bizDate, stretch}, {dg, 1}, noteLabel, new ActionBar(actions, 2)}
        .attachTo(this);
}

void SubNightAuditStep::initialise(const Callback<> &next)
{
    const auto failed = showFault(openContext());
    const auto handleSteps = latest([this, failed, next](const AuditResultDto &result) {
        FAuditFacadeService::findAuditReportStatus({openContext(),
                                                    [this, result, next](const QString &status) {
                                                        isClosingStarted = status == u"1";
                                                        showSteps(result);
                                                        next();
                                                    }},
                                                   failed);
    });
    FAuditFacadeService::findAuditStepsForAudit(UserManager::getWorkStationCode(), {openContext(), handleSteps},
                                                failed);
}

void SubNightAuditStep::showSteps(const AuditResultDto &result)
{
    auditState = result;
    // As soon as the closing has started, errors are displayed beside its processes instead of here.
    const auto text = result.message.isEmpty() && !hasClosingStarted() ? dayClose()->errorText() : result.message;
    noteLabel->setText(text);
    noteLabel->setHidden(text.isEmpty());
    const int selected = std::exchange(initSelectIndex, -1);
    dg->setRows(result.auditSteps);
    const auto isOpen = [](const AuditStep &step) { return step.countNum > 0; };
    const auto first = std::ranges::find_if(result.auditSteps, isOpen) - result.auditSteps.begin();
    const int index = isOpen(result.auditSteps.value(selected)) ? selected : int(first);
    if (index < result.auditSteps.size())
        dg->selectRow(index);
    Q_EMIT changed();
}

QString SubNightAuditStep::blockedReason(int stepIndex) const
{
    const auto step = firstBlockingStep(steps(), stepIndex);
    return step ? formatText("night_audit_held", stepName(*step)) : QString();
}

// Fetches the steps again before the question, because closing the day can't be undone.
void SubNightAuditStep::recheckAndConfirm(const QDateTime &day, const Callback<> &proceed)
{
    initSelectIndex = dg->currentIndex().row();
    initialise({this, [this, day, proceed] {
                    if (const auto reason = blockedReason(int(steps().size())); !reason.isEmpty())
                        TheAlert::show(reason);
                    else if (!isClosingStarted && auditState.flag == AuditResultDto::OWNER)
                        confirmClosing(day, proceed);
                }});
}

void SubNightAuditStep::confirmClosing(const QDateTime &day, const Callback<> &proceed)
{
    auto text = formatText("night_audit_sure", DateUtils::format(day, dayFormat));
    for (const auto &step : steps())
        if (step.countNum > 0)
            text += '\n' + stepName(step) + ": " + QString::number(step.countNum);
    BusinessDay::isBeforeNoon(day) ? TheAlert::confirmDefaultNo(text, proceed) : TheAlert::confirm(text, proceed);
}

NightAuditView::NightAuditView()
    : sna(new SubNightAuditStep)
    , rightContainer(new QStackedWidget)
    , message(new QLabel)
    , progress(createProgressPage())
{
    message->setWordWrap(true);
    message->setAlignment(Qt::AlignCenter);
    setStyleClass(message, "muted");
    rightContainer->addWidget(message);
    rightContainer->addWidget(progress);
    Row{{sna, 1}, {rightContainer, 2}}.attachTo(this);
    connect(sna, &SubNightAuditStep::changed, this, &NightAuditView::showStep);
    connect(sna->dg, &Grid::picked, this, [this] { rightContainer->currentWidget()->setFocus(); });
}

void NightAuditView::opened()
{
    sna->bizDate->setText(DateUtils::format(DateUtils::bizDate, dayFormat));
    // The closing of the day continues in the background. Each login has its own instance of DayClose.
    const auto *close = DayClose::instance();
    connect(close, &DayClose::changed, this, &NightAuditView::handleClosingChange, Qt::UniqueConnection);
    connect(close, &DayClose::finished, this, &NightAuditView::handleClosingFinished, Qt::UniqueConnection);
    if (std::exchange(isOpenOver, true)) {
        if (!std::exchange(sna->isDone, false))
            sna->initSelectIndex = sna->dg->currentIndex().row();
    }
    if (!isAncestorOf(QApplication::focusWidget()))
        sna->dg->setFocus();
    sna->initialise();
}

void NightAuditView::showStep()
{
    if (sna->hasClosingStarted())
        return showProgress();
    const int stepIndex = sna->dg->currentIndex().row();
    QWidget *page = message;
    if (stepIndex < 0 || stepIndex >= sna->steps().size()) {
        message->clear();
    } else if (const auto reason = sna->blockedReason(stepIndex); !reason.isEmpty()) {
        message->setText(reason);
    } else {
        const auto name = sna->steps()[stepIndex].winName;
        if (!stepPages.contains(name)) {
            stepPages[name] = createAuditStepPage(name, {this, [this] { sna->initialise(); }});
            if (stepPages[name])
                rightContainer->addWidget(stepPages[name]);
        }
        if (stepPages[name])
            page = stepPages[name];
        else
            message->setText(Language::text("night_audit_elsewhere"));
    }
    const bool hadFocus = rightContainer->isAncestorOf(QApplication::focusWidget());
    rightContainer->setCurrentWidget(page);
    if (hadFocus)
        (page == message ? sna->dg : page)->setFocus();
}

QWidget *NightAuditView::createProgressPage()
{
    auto *page = new QWidget;
    processes =
        new Grid({iconColumn(doneIcon), {"descript|descriptEn", "night_audit_process", 220}, startTimeColumn()});
    processes->setFocusPolicy(Qt::NoFocus);
    currentProcessLabel = new QLabel;
    currentProcessLabel->setWordWrap(true);
    bar = new QProgressBar;
    Column{noMargin, {processes, 1}, currentProcessLabel, bar}.attachTo(page);
    return page;
}

void NightAuditView::showProgress()
{
    const auto *close = DayClose::instance();
    const auto &rows = close->processes();
    const int index = close->currentIndex();
    processes->setRows(rows);
    if (index < rows.size())
        processes->selectRow(index);
    bar->setRange(0, int(rows.size()) + 1);
    bar->setValue(index);
    currentProcessLabel->setText(
        close->state() == DayClose::Idle      ? Language::text("night_audit_begun")
        : close->state() == DayClose::Running ? formatText("night_audit_doing", close->currentProcessName())
        : close->state() == DayClose::Stopped
            ? close->errorText() + u'\n' + formatText("night_audit_again", Language::text("night_audit_go_on"))
            : Language::text("night_audit_waiting"));
    rightContainer->setCurrentWidget(progress);
}

void NightAuditView::handleClosingChange()
{
    Q_EMIT sna->changed();
    if (openFlag() && DayClose::instance()->state() == DayClose::Stopped)
        sna->initialise(); // fetches the progress of the closing
}

// Offers to generate the reports of the closed day: in a window, or in a notice if the user is in another screen.
void NightAuditView::handleClosingFinished()
{
    sna->isDone = !openFlag();
    if (UserManager::checkAuth("act!retotal") != "1")
        return; // only users with the right to generate reports are told that reports are missing
    const auto rebuildReports = [] { windowHooks.rebuildReports(false); };
    if (openFlag())
        rebuildReports();
    else
        NoticeBar::showNotice("reports", Language::text("night_audit_reports"),
                              {{"okLabel", {this, rebuildReports}}, {"notice_later"}});
}

// Shows the steps of the new day. The previous day may have been closed on another workstation.
void NightAuditView::startNewDay()
{
    sna->isDone = true;
    opened();
}

NightAuditClient::NightAuditClient()
    : nightAuditView(new NightAuditView)
{
    Column{noMargin, {nightAuditView, 1}}.attachTo(this);
}
