#include "app/window/reminders.h"

#include "app/window/module_area.h"
#include "app/window/notice_bar.h"
#include "app/windows.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/business_day.h"
#include "hotel/calls/underway.h"
#include "hotel/message/message_centre.h"
#include "hotel/message/notification_util.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/login_service.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/local_settings.h"
#include "local/options.h"
#include "local/store/kept.h"
#include "remote/background.h"
#include "ui/panels/popup.h"

#include <QApplication>

namespace {

double minutes(const char *option)
{
    bool isNumber;
    const double value = SysOptionUtil::getSysOptionByCatalogItem("system", option).toDouble(&isNumber);
    return isNumber ? value : 10;
}

QString hoursUntilAudit() { return SysOptionUtil::getSysOptionByCatalogItem("system", "audit_alert_time"); }

} // namespace

Reminders::Reminders(QObject *parent)
    : QObject(parent)
    , alarms(61, [this] { ring(); })
    , reports(1800, [this] { checkReports(); })
    , auditOption(1, [this] { countForAudit(); })
    , audit(30, [this] { warnOfAudit(); })
    , days(30, [] { BusinessDay::look(); })
{
    connect(&NotificationUtil::getInstance(), &NotificationUtil::settingOffered, this, &Reminders::offerSetting);
    connect(&MessageCentre::getInstance(), &MessageCentre::changed, this, [this] {
        // Somebody may have answered it among the messages, or at another desk.
        for (const auto &row : MessageCentre::getInstance().done())
            if (row.metaType() == QMetaType::fromType<AlarmClock>())
                NoticeBar::takeBack("alarm" + value(row, "id").value<Num>().toString());
        // One that was put off rings at its new time.
        for (const auto &alarm : std::as_const(StaticVar::timesArray)) {
            const auto id = alarm.id.toString();
            if (const auto last = rung.constFind(id); last != rung.constEnd() && *last != alarm.times) {
                rung.erase(last);
                NoticeBar::takeBack("alarm" + id);
            }
        }
        ring(New);
    });
}

// What it is for is told in the program's own words: the sender's may be a lure.
QString Reminders::offerText(const AsyncMessageUtil::Setting &setting, const QString &workStation)
{
    const auto known = LocalSettings::find(setting.key);
    const auto value = setting.value.isEmpty() && known ? known->given : setting.value;
    return LanguageUtil::getMessage(Language::text("message_setting_offered"), value.simplified(),
                                    known ? Language::text(known->caption) : QString(), workStation.simplified());
}

// Of a machine that serves all workstations, such as a printer.
void Reminders::offerSetting(const AsyncMessageUtil::Setting &setting, const QString &workStation)
{
    // Until it is answered, whoever works here then.
    const auto kept = keptHere("offered settings");
    Kept::keep(kept, setting.key,
               QVariantMap{{"key", setting.key}, {"value", setting.value}, {"workStation", workStation}});
    const auto forget = [kept, key = setting.key] { Kept::forget(kept, key); };
    NoticeBar::say("setting" + setting.key, offerText(setting, workStation),
                   {{"yesLabel",
                     {this,
                      [=] {
                          LocalSettings::store(setting.key, setting.value);
                          forget();
                      }}},
                    {"noLabel", {this, forget}}});
}

void Reminders::start()
{
    alarms.start();
    reports.start();
    auditOption.start();
    days.start();
    day = DateUtils::bizDate.addNotifier([this] { beginDay(); });
}

void Reminders::stop()
{
    alarms.stop();
    reports.stop();
    auditOption.stop();
    days.stop();
    day = {};
    rung.clear();
}

QList<AlarmClock> Reminders::due(QList<AlarmClock> alarms, const QDateTime &now, double before, double after)
{
    alarms.removeIf([&](const AlarmClock &alarm) {
        return !alarm.times.isValid() || alarm.times < DateUtils::addMinutes(now, -before) ||
               alarm.times > DateUtils::addMinutes(now, after);
    });
    std::ranges::stable_sort(alarms, {}, &AlarmClock::times);
    return alarms;
}

void Reminders::ring(Which which)
{
    const auto nameOf = [](const AlarmClock &alarm) { return "alarm" + alarm.id.toString(); };
    const auto isSaid = [=](const AlarmClock &alarm) { return NoticeBar::says(nameOf(alarm)); };
    auto alarms = due(StaticVar::timesArray, DateUtils::atServer(DateUtils::localTime()), minutes("messageTiQian"),
                      minutes("messageYanHou"));
    const auto isNew = [&](const AlarmClock &alarm) { return which == All || !rung.contains(alarm.id.toString()); };
    if (std::ranges::none_of(alarms, isNew))
        return;
    // Who said "Later" hears of it at the next minute, whatever else rings.
    alarms.removeIf([&](const AlarmClock &alarm) { return !isNew(alarm) && !isSaid(alarm); });
    for (const auto &alarm : std::as_const(alarms))
        rung[alarm.id.toString()] = alarm.times;
    // One that has rung out unanswered makes way for them.
    if (std::ranges::all_of(alarms, isSaid))
        for (const auto &alarm : std::as_const(StaticVar::timesArray))
            if (isSaid(alarm) && !alarms.contains(alarm))
                alarms << alarm;
    QList<NoticeBar::Notice> notices;
    for (const auto &alarm : std::as_const(alarms))
        notices << NoticeBar::Notice{
            nameOf(alarm),
            LanguageUtil::getMessage(Language::text("notice_reminder"), DateUtils::format(alarm.times, "MM-DD JJ:NN"),
                                     alarm.body),
            {{"yes_deal",
              {this,
               [alarm] {
                   StaticVar::timesArray.removeIf([&](const AlarmClock &other) { return other.id == alarm.id; });
                   MessageCentre::getInstance().handle({QVariant::fromValue(alarm)});
               }}},
             {"notice_later"}},
            NoticeBar::WaitingGuest};
    NoticeBar::say(notices);
    QApplication::beep();
}

void Reminders::checkReports()
{
    // Nobody asked for it, so it keeps nobody from typing.
    const Unheard background;
    LoginFacadeService::checkAuditReport(
        {UserManager::whileLoggedIn(), [this](const QString &wrong) {
             if (!wrong.isEmpty() && !rebuilding)
                 NoticeBar::say("reports", wrong, {{"okLabel", {this, [this] { rebuildReports(true); }}}});
         }});
    if (windows.checkVersion)
        windows.checkVersion();
}

void Reminders::rebuildReports(bool choose)
{
    if (rebuilding)
        return;
    if (windows.rebuildReports)
        rebuilding = windows.rebuildReports(choose);
    else
        sayMissing("handle_report_again");
}

void Reminders::countForAudit()
{
    const auto hours = hoursUntilAudit();
    if (!hours.isNull() && hours != "0")
        audit.tick();
}

bool Reminders::isAuditOverdue(const QDateTime &bizDate, const QString &hours, const QDateTime &now)
{
    bool isNumber;
    const double value = hours.trimmed().isEmpty() ? (isNumber = true, 0) : hours.toDouble(&isNumber);
    return isNumber && bizDate.isValid() && DateUtils::addDays(bizDate, value / 24) < now;
}

// The hotel's day begins at midnight there.
bool Reminders::isOtherZone(const QDateTime &bizDate)
{
    return bizDate.isValid() && bizDate != bizDate.date().startOfDay();
}

void Reminders::warnOfAudit()
{
    if (isAuditOverdue(DateUtils::bizDate, hoursUntilAudit(), DateUtils::localTime()))
        NoticeBar::say("audit", Language::text("night_audit_timeout"), {}, NoticeBar::MoneyOrDay);
}

void Reminders::beginDay()
{
    NoticeBar::takeBack("audit");
    if (DateUtils::dayDifference(DateUtils::bizDate, DateUtils::serverTime()) == 0)
        NoticeBar::takeBack("bizdate");
    NoticeBar::say("day",
                   LanguageUtil::getMessage(Language::text("business_day_begun"),
                                            DateUtils::format(DateUtils::bizDate, DateUtils::dateformat)),
                   {}, NoticeBar::MoneyOrDay);
    if (auto *area = Views::middleContent(); area && area->currentClient())
        area->currentClient()->dayBegun();
}

void Reminders::startOfDay()
{
    for (const auto &kept : Kept::all(keptHere("offered settings"))) {
        const auto text = [&](const char *field) { return value(kept, field).toString(); };
        offerSetting({{}, text("key"), {}, text("value")}, text("workStation"));
    }
    if (isOtherZone(DateUtils::bizDate))
        NoticeBar::say("zone", Language::text("time_zone_differs"), {}, NoticeBar::MoneyOrDay);
    else if (DateUtils::dayDifference(DateUtils::bizDate, DateUtils::serverTime()) != 0)
        NoticeBar::say("bizdate", Language::text("bizdate_warning"), {}, NoticeBar::MoneyOrDay);
    const auto &login = UserManager::instance();
    if (!login.alert.isEmpty())
        NoticeBar::say("login", login.alert, {{"okLabel", {this, [this] {
                                                               if (UserManager::instance().alertFlag == "1")
                                                                   rebuildReports(false);
                                                           }}}});
}
