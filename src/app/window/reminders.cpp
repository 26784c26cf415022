#include "app/window/reminders.h"

#include "app/window/module_area.h"
#include "app/window/notice_bar.h"
#include "app/windows.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/business_day.h"
#include "hotel/message/message_centre.h"
#include "hotel/message/notification_util.h"
#include "hotel/staff/login_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/shared_state.h"
#include "local/options.h"
#include "local/store/key_value_store.h"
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
{
    connect(&NotificationUtil::getInstance(), &NotificationUtil::settingOffered, this, &Reminders::offerSetting);
    connect(&MessageCentre::getInstance(), &MessageCentre::changed, this, [this] { ring(New); });
    connect(&NotificationUtil::getInstance(), &NotificationUtil::polled, this, BusinessDay::look);
}

// What it is for is told in the program's own words: the sender's may be a lure. A device's port or size counts as the
// device.
QString Reminders::offerText(const AsyncMessageUtil::Setting &setting, const QString &workStation)
{
    static constexpr std::pair<const char *, const char *> subjects[] = {
        {"fserver_scan", "setting_of_scan"},
        {"fserver_print", "setting_of_print"},
        {"fserver_bursar", "setting_of_bursar"},
        {"fserver_doorcard", "setting_of_doorcard"},
        {"fserver_membercard", "setting_of_membercard"},
        {"fserver_ps", "setting_of_ps"},
        {"fserver_fuzhu", "setting_of_fuzhu"},
        {"fserver_ipdaSignature", "setting_of_tablet"},
        {"the_emergency_treatment_plan", "setting_of_emergency"},
        {"log_max_time_to_live", "setting_of_log"},
        {"showbar_delay_time", "setting_of_bar"},
        {"", "setting_of_other"},
    };
    const auto subject = std::find_if(std::begin(subjects), std::end(subjects), [&](const auto &subject) {
        return setting.key.startsWith(QLatin1String(subject.first));
    });
    return LanguageUtil::getMessage(Language::text("message_setting_offered"), setting.value.simplified(),
                                    Language::text(subject->second), workStation.simplified());
}

// Of a machine that serves all workstations, such as a printer.
void Reminders::offerSetting(const AsyncMessageUtil::Setting &setting, const QString &workStation)
{
    NoticeBar::say("setting" + setting.key, offerText(setting, workStation),
                   {{"yesLabel", {this, [setting] { EncryptedLocalStoreUtil::setItem(setting.key, setting.value); }}},
                    {"noLabel"}});
}

void Reminders::start()
{
    alarms.start();
    reports.start();
    auditOption.start();
    day = DateUtils::bizDate.addNotifier([this] { beginDay(); });
}

void Reminders::stop()
{
    alarms.stop();
    reports.stop();
    auditOption.stop();
    day = {};
}

QList<AlarmClock> Reminders::due(QList<AlarmClock> alarms, const QDateTime &now, double before, double after)
{
    alarms.removeIf([&](const AlarmClock &alarm) {
        return !alarm.times.isValid() || alarm.times < DateUtils::addMinutes(now, -before) ||
               alarm.times > DateUtils::addMinutes(now, after);
    });
    return alarms;
}

void Reminders::ring(Which which)
{
    auto alarms =
        due(StaticVar::timesArray, DateUtils::localTime(), minutes("messageTiQian"), minutes("messageYanHou"));
    if (which == New)
        alarms.removeIf([this](const AlarmClock &alarm) { return rung.contains(alarm.id.toString()); });
    for (const auto &alarm : std::as_const(alarms)) {
        rung << alarm.id.toString();
        NoticeBar::say("alarm" + alarm.id.toString(),
                       LanguageUtil::getMessage(Language::text("notice_reminder"),
                                                DateUtils::format(alarm.times, "MM-DD JJ:NN"), alarm.body),
                       {{"yes_deal",
                         {this,
                          [alarm] {
                              StaticVar::timesArray.removeIf(
                                  [&](const AlarmClock &other) { return other.id == alarm.id; });
                              MessageCentre::getInstance().handle({QVariant::fromValue(alarm)});
                          }}},
                        {"notice_later"}},
                       true);
    }
    if (!alarms.isEmpty())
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
    return isNumber && bizDate.isValid() && DateUtils::addHours(bizDate, value) < now;
}

void Reminders::warnOfAudit()
{
    if (isAuditOverdue(DateUtils::bizDate, hoursUntilAudit(), DateUtils::localTime()))
        NoticeBar::say("audit", Language::text("night_audit_timeout"));
}

void Reminders::beginDay()
{
    NoticeBar::takeBack("audit");
    NoticeBar::takeBack("bizdate");
    NoticeBar::say("day", LanguageUtil::getMessage(Language::text("business_day_begun"),
                                                   DateUtils::format(DateUtils::bizDate, DateUtils::dateformat)));
    if (auto *area = Views::middleContent(); area && area->currentClient())
        area->currentClient()->dayBegun();
}

void Reminders::startOfDay()
{
    if (DateUtils::dayDifference(DateUtils::bizDate, DateUtils::serverTime()) != 0)
        NoticeBar::say("bizdate", Language::text("bizdate_warning"));
    const auto &login = UserManager::instance();
    if (!login.alert.isEmpty())
        NoticeBar::say("login", login.alert, {{"okLabel", {this, [this] {
                                                               if (UserManager::instance().alertFlag == "1")
                                                                   rebuildReports(false);
                                                           }}}});
}
