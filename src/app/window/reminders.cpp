#include "app/window/reminders.h"

#include "app/main_window_dependencies.h"
#include "app/window/module_area.h"
#include "app/window/notice_bar.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/business_day.h"
#include "hotel/calls/pending_request.h"
#include "hotel/message/message_centre.h"
#include "hotel/message/notification_util.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/login_service.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/local_settings.h"
#include "local/options.h"
#include "local/store/sealed_store.h"
#include "remote/call_context.h"
#include "ui/panels/popup.h"

#include <QApplication>

namespace {

double readAlarmMinutesFromOption(const char *option)
{
    bool isNumber;
    const double value = SysOptionUtil::getSysOptionByCatalogItem("system", option).toDouble(&isNumber);
    return isNumber ? value : 10;
}

QString hoursFromDayStartToAuditWarning()
{
    return SysOptionUtil::getSysOptionByCatalogItem("system", "audit_alert_time");
}

} // namespace

Reminders::Reminders(QObject *parent)
    : QObject(parent)
    , alarmTask(PeriodicTask::aboutOneMinute, [this] { showDueAlarms(); })
    , reportErrorAndNewVersionCheckTask(1800, [this] { checkForReportErrorsAndNewVersion(); })
    , taskCountingSecondsToAuditWarning(1, [this] { countSecondToAuditWarningIfEnabled(); })
    , overdueAuditWarningTask(30, [this] { warnIfAuditOverdue(); })
    , businessDateFetchTask(30, [] { BusinessDay::fetchBusinessDate(); })
{
    connect(&NotificationUtil::getInstance(), &NotificationUtil::sharedSettingReceived, this,
            &Reminders::offerToUseReceivedSetting);
    connect(&MessageCentre::getInstance(), &MessageCentre::messagesChanged, this, [this] {
        // The alarm may have been answered in the list of messages or on another workstation.
        for (const auto &row : MessageCentre::getInstance().doneMessages())
            if (row.metaType() == QMetaType::fromType<AlarmClock>())
                NoticeBar::removeNotice("alarm" + value(row, "id").value<Num>().toString());
        // A postponed alarm is shown again at its new time.
        for (const auto &alarm : std::as_const(StaticVar::timesArray)) {
            const auto id = alarm.id.toString();
            if (const auto last = shownAlarmTimes.constFind(id);
                last != shownAlarmTimes.constEnd() && *last != alarm.times) {
                shownAlarmTimes.erase(last);
                NoticeBar::removeNotice("alarm" + id);
            }
        }
        showDueAlarms(New);
    });
}

// The description of the setting is a text of this program. The sender's description isn't used, because it could be
// intended to deceive the user.
QString Reminders::createReceivedSettingQuestion(const AsyncMessageUtil::SharedSetting &setting,
                                                 const QString &workStation)
{
    const auto localSetting = LocalSettings::find(setting.key);
    const auto value = setting.value.isEmpty() && localSetting ? localSetting->given : setting.value;
    return Language::text("message_setting_offered", value.simplified(),
                          localSetting ? Language::text(localSetting->caption) : QString(), workStation.simplified());
}

// Shows a notice in which the user can accept a setting from another workstation, such as the address of a shared
// printer.
void Reminders::offerToUseReceivedSetting(const AsyncMessageUtil::SharedSetting &setting,
                                          const QString &senderWorkStation)
{
    // Stores the offer until it is answered. Another user who logs in later may also answer it.
    const auto path = hotelStorePath("offered settings");
    SealedStore::save(path, setting.key,
                      QVariantMap{{"key", setting.key}, {"value", setting.value}, {"workStation", senderWorkStation}});
    const auto removeOffer = [path, key = setting.key] { SealedStore::remove(path, key); };
    NoticeBar::showNotice("setting" + setting.key, createReceivedSettingQuestion(setting, senderWorkStation),
                          {{"yesLabel",
                            {this,
                             [=] {
                                 LocalSettings::storeIfValid(setting.key, setting.value);
                                 removeOffer();
                             }}},
                           {"noLabel", {this, removeOffer}}});
}

void Reminders::start()
{
    alarmTask.start();
    reportErrorAndNewVersionCheckTask.start();
    taskCountingSecondsToAuditWarning.start();
    businessDateFetchTask.start();
    businessDayChangeConnection = DateUtils::bizDate.addNotifier([this] { handleNewBusinessDay(); });
}

void Reminders::stop()
{
    alarmTask.stop();
    reportErrorAndNewVersionCheckTask.stop();
    taskCountingSecondsToAuditWarning.stop();
    businessDateFetchTask.stop();
    businessDayChangeConnection = {};
    shownAlarmTimes.clear();
}

QList<AlarmClock> Reminders::filterDueAlarms(QList<AlarmClock> alarms, const QDateTime &now, double overdueMinutes,
                                             double upcomingMinutes)
{
    alarms.removeIf([&](const AlarmClock &alarm) {
        return !alarm.times.isValid() || alarm.times < DateUtils::addMinutes(now, -overdueMinutes) ||
               alarm.times > DateUtils::addMinutes(now, upcomingMinutes);
    });
    std::ranges::stable_sort(alarms, {}, &AlarmClock::times);
    return alarms;
}

void Reminders::showDueAlarms(AlarmFilter filter)
{
    const auto noticeNameOf = [](const AlarmClock &alarm) { return "alarm" + alarm.id.toString(); };
    const auto isShown = [=](const AlarmClock &alarm) { return NoticeBar::hasNotice(noticeNameOf(alarm)); };
    auto alarms =
        filterDueAlarms(StaticVar::timesArray, DateUtils::toServerClockTime(DateUtils::localTime()),
                        readAlarmMinutesFromOption("messageTiQian"), readAlarmMinutesFromOption("messageYanHou"));
    const auto isNew = [&](const AlarmClock &alarm) {
        return filter == All || !shownAlarmTimes.contains(alarm.id.toString());
    };
    if (std::ranges::none_of(alarms, isNew))
        return;
    // If the user has answered an alarm with "Later", it isn't shown again together with a new alarm, but only in the
    // next minute.
    alarms.removeIf([&](const AlarmClock &alarm) { return !isNew(alarm) && !isShown(alarm); });
    for (const auto &alarm : std::as_const(alarms))
        shownAlarmTimes[alarm.id.toString()] = alarm.times;
    // Also includes older alarms that the user hasn't answered yet, after the ones that are due now.
    if (std::ranges::all_of(alarms, isShown))
        for (const auto &alarm : std::as_const(StaticVar::timesArray))
            if (isShown(alarm) && !alarms.contains(alarm))
                alarms << alarm;
    QList<NoticeBar::Notice> notices;
    for (const auto &alarm : std::as_const(alarms))
        notices << NoticeBar::Notice{
            noticeNameOf(alarm),
            Language::text("notice_reminder", DateUtils::format(alarm.times, DateUtils::dayAndTimeMask), alarm.body),
            {{"yes_deal",
              {this,
               [alarm] {
                   StaticVar::timesArray.removeIf([&](const AlarmClock &other) { return other.id == alarm.id; });
                   MessageCentre::getInstance().markMessagesAsDone({QVariant::fromValue(alarm)});
               }}},
             {"notice_later"}},
            NoticeBar::WaitingGuest};
    NoticeBar::showNotice(notices);
    QApplication::beep();
}

void Reminders::checkForReportErrorsAndNewVersion()
{
    // Runs in the background, so that the user can continue typing.
    const IgnoreFailuresScope background;
    LoginFacadeService::checkAuditReport(
        {UserManager::sessionContext(), [this](const QString &errors) {
             if (!errors.isEmpty() && !reportRebuildWindow)
                 NoticeBar::showNotice("reports", errors, {{"okLabel", {this, [this] { openReportRebuild(true); }}}});
         }});
    if (mainWindowDependencies.checkVersion)
        mainWindowDependencies.checkVersion();
}

void Reminders::openReportRebuild(bool letsUserChoose)
{
    if (reportRebuildWindow)
        return;
    if (mainWindowDependencies.openReportRebuild)
        reportRebuildWindow = mainWindowDependencies.openReportRebuild(letsUserChoose);
    else
        showMissingFeatureMessage("handle_report_again");
}

void Reminders::countSecondToAuditWarningIfEnabled()
{
    const auto hours = hoursFromDayStartToAuditWarning();
    if (!hours.isNull() && hours != "0")
        overdueAuditWarningTask.countSecondAndRunIfDue();
}

bool Reminders::isAuditOverdue(const QDateTime &bizDate, const QString &hours, const QDateTime &now)
{
    bool isNumber = true;
    const double value = hours.trimmed().isEmpty() ? 0 : hours.toDouble(&isNumber);
    return isNumber && bizDate.isValid() && DateUtils::addDays(bizDate, value / 24) < now;
}

// The server's business date is midnight in the hotel's time zone.
bool Reminders::isTimeZoneDifferent(const QDateTime &bizDate)
{
    return bizDate.isValid() && bizDate != bizDate.date().startOfDay();
}

void Reminders::warnIfAuditOverdue()
{
    if (isAuditOverdue(DateUtils::bizDate, hoursFromDayStartToAuditWarning(), DateUtils::localTime()))
        NoticeBar::showNotice("audit", Language::text("night_audit_timeout"), {}, NoticeBar::MoneyOrBusinessDay);
}

void Reminders::handleNewBusinessDay()
{
    NoticeBar::removeNotice("audit");
    if (DateUtils::dayDifference(DateUtils::bizDate, DateUtils::serverTime()) == 0)
        NoticeBar::removeNotice("bizdate");
    NoticeBar::showNotice(
        "day", Language::text("business_day_begun", DateUtils::format(DateUtils::bizDate, DateUtils::dateformat)), {},
        NoticeBar::MoneyOrBusinessDay);
    if (auto *area = Views::middleContent(); area && area->currentClient())
        area->currentClient()->handleNewBusinessDay();
}

void Reminders::showLoginReminders()
{
    for (const auto &offer : SealedStore::loadValuesOfOwner(hotelStorePath("offered settings"))) {
        const auto text = [&](const char *field) { return value(offer, field).toString(); };
        AsyncMessageUtil::SharedSetting setting;
        setting.key = text("key");
        setting.value = text("value");
        offerToUseReceivedSetting(setting, text("workStation"));
    }
    if (isTimeZoneDifferent(DateUtils::bizDate))
        NoticeBar::showNotice("zone", Language::text("time_zone_differs"), {}, NoticeBar::MoneyOrBusinessDay);
    else if (DateUtils::dayDifference(DateUtils::bizDate, DateUtils::serverTime()) != 0)
        NoticeBar::showNotice("bizdate", Language::text("bizdate_warning"), {}, NoticeBar::MoneyOrBusinessDay);
    const auto &login = UserManager::instance();
    const auto openRebuildIfAboutReports = [this] {
        const bool isAboutReports = UserManager::instance().alertFlag == "1";
        if (isAboutReports)
            openReportRebuild(false);
    };
    if (!login.alert.isEmpty())
        NoticeBar::showNotice("login", login.alert, {{"okLabel", {this, openRebuildIfAboutReports}}});
}
