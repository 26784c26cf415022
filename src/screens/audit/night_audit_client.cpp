#include "screens/audit/night_audit_client.h"

#include "app/records/action_views.h"
#include "app/records/list_actions.h"
#include "app/window/notice_bar.h"
#include "app/windows.h"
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

QString nameOf(const AuditStep &step) { return LanguageUtil::localName(step.descript, step.descriptEn); }

QIcon markOf(const QVariant &row)
{
    const auto step = toRecord<AuditStep>(row);
    return step.countNum == 0        ? icon("done", Theme::Green)
           : step.isMustZero == u"T" ? icon("warning", Theme::Warning)
                                     : icon("info", Theme::TextMuted);
}

GridColumn picture(std::function<QIcon(const QVariant &row)> icon)
{
    return {.width = 30, .text = [](const QVariant &) { return QString(); }, .icon = std::move(icon)};
}

QIcon isDone(const QVariant &row)
{
    return value(row, "isDone") == QVariant("T") ? icon("done", Theme::Green) : QIcon();
}

QString filled(const char *text, const QString &with) { return LanguageUtil::getMessage(Language::text(text), with); }

} // namespace

SubNightAuditStep::SubNightAuditStep()
    : bizDate(new QLabel)
    , dg(new Grid(
          {picture(markOf), {"descript|descriptEn", "night_audit_step", 190}, {"countNum", "night_audit_left", 60}}))
    , note(new QLabel)
{
    setLook(bizDate, "title");
    note->setWordWrap(true);
    struct Night
    {
        bool begun, busy;
        QDateTime day; // as the question names it
    };
    actions = new Actions<Night>(
        this,
        {{.caption = "night_audit_close",
          .icon = "audit",
          .shows = [](const Night &night) { return !night.begun; },
          .works = [this](const Night &) { return result.flag == AuditResultDto::OWNER; },
          .right = "act!audit",
          .first = [this](const Night &night, const Done &goOn) { ask(night.day, goOn); },
          .call = [](const Night &night, const Done &) { close()->run(night.day); }},
         {.caption = "night_audit_go_on",
          .icon = "audit",
          .shows = [](const Night &night) { return night.begun; },
          .works = [this](const Night &night) { return !night.busy && result.flag == AuditResultDto::OWNER; },
          .right = "act!audit",
          .call = [](const Night &night, const Done &) { close()->run(night.day); }},
         {.caption = "handle_report_again",
          .icon = "rebuild",
          .shows = [](const Night &night) { return !night.begun; },
          .right = "act!retotal",
          .call = [](const Night &, const Done &) { windows.rebuildReports(true); }},
         quitAction<Night>()},
        [this] {
            return Night{hasBegun(), close()->isUnderway(), DateUtils::bizDate};
        });
    connect(dg, &Grid::rowsSelected, this, &SubNightAuditStep::changed);
    // What held it back may have been settled at another desk.
    connect(dg, &Grid::clicked, this, [this](const QModelIndex &step) {
        if (heldText(step.row()).isEmpty())
            return;
        initSelectIndex = step.row();
        initialise();
    });
    connect(this, &SubNightAuditStep::changed, actions, &ActionList::refresh);
    Column{noMargin, Row{noMargin, "biz_date", bizDate, stretch}, {dg, 1}, note, new ActionBar(actions, 2)}.attachTo(
        this);
}

void SubNightAuditStep::initialise(const Reply<> &next)
{
    const auto failed = tellFault(whileOpen());
    const auto then = latest([this, failed, next](const AuditResultDto &now) {
        FAuditFacadeService::findAuditReportStatus({whileOpen(),
                                                    [this, now, next](const QString &status) {
                                                        begun = status == u"1";
                                                        show(now);
                                                        next();
                                                    }},
                                                   failed);
    });
    FAuditFacadeService::findAuditStepsForAudit(UserManager::getWorkStationCode(), {whileOpen(), then}, failed);
}

void SubNightAuditStep::show(const AuditResultDto &now)
{
    result = now;
    // Once it has begun, the reason stands beside its processes.
    const auto text = now.message.isEmpty() && !hasBegun() ? close()->reason() : now.message;
    note->setText(text);
    note->setHidden(text.isEmpty());
    const int selected = std::exchange(initSelectIndex, -1);
    dg->setRows(now.auditSteps);
    const auto isOpen = [](const AuditStep &step) { return step.countNum > 0; };
    const auto first = std::ranges::find_if(now.auditSteps, isOpen) - now.auditSteps.begin();
    const int place = isOpen(now.auditSteps.value(selected)) ? selected : int(first);
    if (place < now.auditSteps.size())
        dg->selectRow(place);
    Q_EMIT changed();
}

QString SubNightAuditStep::heldText(int place) const
{
    const auto step = heldBy(steps(), place);
    return step ? filled("night_audit_held", nameOf(*step)) : QString();
}

// There is no way back from it, so what is open is what the hotel says now.
void SubNightAuditStep::ask(const QDateTime &day, const Reply<> &goOn)
{
    initSelectIndex = dg->currentIndex().row();
    initialise({this, [this, day, goOn] {
                    if (const auto held = heldText(int(steps().size())); !held.isEmpty())
                        TheAlert::show(held);
                    else if (!begun && result.flag == AuditResultDto::OWNER)
                        askSurely(day, goOn);
                }});
}

void SubNightAuditStep::askSurely(const QDateTime &day, const Reply<> &goOn)
{
    auto text = filled("night_audit_sure", DateUtils::format(day, dayFormat));
    for (const auto &step : steps())
        if (step.countNum > 0)
            text += '\n' + nameOf(step) + ": " + QString::number(step.countNum);
    BusinessDay::isEarly(day) ? TheAlert::offer(text, goOn) : TheAlert::ask(text, goOn);
}

NightAuditView::NightAuditView()
    : sna(new SubNightAuditStep)
    , rightContainer(new QStackedWidget)
    , message(new QLabel)
    , progress(makeProgress())
{
    message->setWordWrap(true);
    message->setAlignment(Qt::AlignCenter);
    setLook(message, "muted");
    rightContainer->addWidget(message);
    rightContainer->addWidget(progress);
    Row{{sna, 1}, {rightContainer, 2}}.attachTo(this);
    connect(sna, &SubNightAuditStep::changed, this, &NightAuditView::showStep);
    connect(sna->dg, &Grid::picked, this, [this] { rightContainer->currentWidget()->setFocus(); });
}

void NightAuditView::opened()
{
    sna->bizDate->setText(DateUtils::format(DateUtils::bizDate, dayFormat));
    // The closing goes on while the user is elsewhere, and belongs to the login.
    const auto *close = DayClose::ofThisLogin();
    connect(close, &DayClose::changed, this, &NightAuditView::showChange, Qt::UniqueConnection);
    connect(close, &DayClose::finished, this, &NightAuditView::finish, Qt::UniqueConnection);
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
    if (sna->hasBegun())
        return showProgress();
    const int place = sna->dg->currentIndex().row();
    QWidget *shown = message;
    if (place < 0 || place >= sna->steps().size()) {
        message->clear();
    } else if (const auto held = sna->heldText(place); !held.isEmpty()) {
        message->setText(held);
    } else {
        const auto name = sna->steps()[place].winName;
        if (!lists.contains(name)) {
            lists[name] = makeAuditStep(name, {this, [this] { sna->initialise(); }});
            if (lists[name])
                rightContainer->addWidget(lists[name]);
        }
        if (lists[name])
            shown = lists[name];
        else
            message->setText(Language::text("night_audit_elsewhere"));
    }
    const bool hadFocus = rightContainer->isAncestorOf(QApplication::focusWidget());
    rightContainer->setCurrentWidget(shown);
    if (hadFocus)
        (shown == message ? sna->dg : shown)->setFocus();
}

QWidget *NightAuditView::makeProgress()
{
    auto *page = new QWidget;
    processes = new Grid({picture(isDone), {"descript|descriptEn", "night_audit_process", 220}, startTimeColumn()});
    processes->setFocusPolicy(Qt::NoFocus);
    doing = new QLabel;
    doing->setWordWrap(true);
    bar = new QProgressBar;
    Column{noMargin, {processes, 1}, doing, bar}.attachTo(page);
    return page;
}

void NightAuditView::showProgress()
{
    const auto *close = DayClose::ofThisLogin();
    const auto &rows = close->processes();
    const int place = close->current();
    processes->setRows(rows);
    if (place < rows.size())
        processes->selectRow(place);
    bar->setRange(0, int(rows.size()) + 1);
    bar->setValue(place);
    doing->setText(close->state() == DayClose::Resting   ? Language::text("night_audit_begun")
                   : close->state() == DayClose::Running ? filled("night_audit_doing", close->currentName())
                   : close->state() == DayClose::Stopped
                       ? close->reason() + u'\n' + filled("night_audit_again", Language::text("night_audit_go_on"))
                       : Language::text("night_audit_waiting"));
    rightContainer->setCurrentWidget(progress);
}

void NightAuditView::showChange()
{
    Q_EMIT sna->changed();
    if (openFlag() && DayClose::ofThisLogin()->state() == DayClose::Stopped)
        sna->initialise(); // the hotel says how far it came
}

// Whoever is at the desk meanwhile isn't called away from what he types.
void NightAuditView::finish()
{
    sna->isDone = !openFlag();
    if (UserManager::checkAuth("act!retotal") != "1")
        return; // somebody else is told that they are missing
    const auto build = [] { windows.rebuildReports(false); };
    if (openFlag())
        build();
    else
        NoticeBar::say("reports", Language::text("night_audit_reports"),
                       {{"okLabel", {this, build}}, {"notice_later"}});
}

// Closed here or elsewhere.
void NightAuditView::beginDay()
{
    sna->isDone = true;
    opened();
}

NightAuditClient::NightAuditClient()
    : nightAuditView(new NightAuditView)
{
    Column{noMargin, {nightAuditView, 1}}.attachTo(this);
}
