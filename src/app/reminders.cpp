#include "app/reminders.h"

#include "app/windows.h"
#include "base/date_utils.h"
#include "hotel/message/message_service.h"
#include "hotel/staff/login_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/shared_state.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/panels/the_alert.h"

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
{}

void Reminders::start()
{
    alarms.start();
    reports.start();
    auditOption.start();
}

void Reminders::stop()
{
    alarms.stop();
    reports.stop();
    auditOption.stop();
}

const AlarmClock *Reminders::due(const QList<AlarmClock> &alarms, const QDateTime &now, double before, double after)
{
    const auto found = std::find_if(alarms.begin(), alarms.end(), [&](const AlarmClock &alarm) {
        return alarm.times.isValid() && alarm.times >= DateUtils::addMinutes(now, -before) &&
               alarm.times <= DateUtils::addMinutes(now, after);
    });
    return found == alarms.end() ? nullptr : &*found;
}

void Reminders::ring()
{
    if (alarmBox)
        return;
    const auto *alarm =
        due(StaticVar::timesArray, DateUtils::localTime(), minutes("messageTiQian"), minutes("messageYanHou"));
    if (!alarm)
        return;
    alarmBox = TheAlert::show(LanguageUtil::getMessage(Language::text("arg_jz_2418"),
                                                       DateUtils::format(alarm->times, "MM-DD JJ:NN"), alarm->body),
                              Language::infoAlert(), TheAlert::YES | TheAlert::CANCEL, nullptr,
                              {UserManager::whileLoggedIn(),
                               [id = alarm->id](TheAlert::Button pressed) {
                                   if (pressed == TheAlert::YES)
                                       FAlarmClockFacadeService::updateAsyncMessageFalse({}, id);
                               }},
                              // An Enter that was meant for the field below ends no wake-up call.
                              {.defaultButtonFlag = TheAlert::CANCEL});
}

void Reminders::checkReports()
{
    // Nobody asked for it, so it keeps nobody from typing.
    const Background background({this, [](const Fault &) {}});
    LoginFacadeService::checkAuditReport({UserManager::whileLoggedIn(), [this](const QString &wrong) {
                                              if (wrong.isEmpty() || reportBox || rebuilding)
                                                  return;
                                              reportBox = TheAlert::show(
                                                  wrong, Language::infoAlert(), TheAlert::OK, nullptr,
                                                  {this, [this](TheAlert::Button) { rebuildReports(true); }});
                                          }});
    if (windows.checkVersion)
        windows.checkVersion();
}

void Reminders::rebuildReports(bool choose)
{
    if (windows.rebuildReports && !rebuilding)
        rebuilding = windows.rebuildReports(choose);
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
    if (!auditBox && isAuditOverdue(DateUtils::bizDate, hoursUntilAudit(), DateUtils::localTime()))
        auditBox = TheAlert::show(Language::text("night_audit_timeout"));
}

void Reminders::startOfDay()
{
    if (DateUtils::dayDifference(DateUtils::bizDate, DateUtils::serverTime()) != 0)
        TheAlert::show(Language::text("bizdate_warning"), Language::warningAlert());
    const auto &login = UserManager::instance();
    if (!login.alert.isEmpty())
        TheAlert::show(login.alert, Language::warningAlert(), TheAlert::OK, nullptr,
                       {UserManager::whileLoggedIn(), [this](TheAlert::Button) {
                            if (UserManager::instance().alertFlag == "1")
                                rebuildReports(false);
                        }});
}
