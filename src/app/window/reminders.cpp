#include "app/window/reminders.h"

#include "app/main_window_dependencies.h"
#include "app/window/module_area.h"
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
    constexpr double defaultMinutes = 10;
    return isNumber ? value : defaultMinutes;
}

QString hoursFromDayStartToAuditWarning()
{
    return SysOptionUtil::getSysOptionByCatalogItem("system", "audit_alert_time");
}

QString receivedSettingsStorePath() { return hotelStorePath("offered settings"); }

QList<AlarmClock> &allAlarms() { return StaticVar::timesArray; }

// Otherwise, the night audit may be overdue.
bool isBusinessDateToday() { return DateUtils::dayDifference(DateUtils::bizDate, DateUtils::serverTime()) == 0; }

// Returns the alarms that should be shown now. The hotel's options say how early and how late.
QList<AlarmClock> findDueAlarms()
{
    // Despite their names, messageTiQian ("in advance") limits how late an alarm is shown, and messageYanHou
    // ("afterwards") how early.
    const double overdueMinutes = readAlarmMinutesFromOption("messageTiQian");
    const double upcomingMinutes = readAlarmMinutesFromOption("messageYanHou");
    return Reminders::filterDueAlarms(allAlarms(), DateUtils::toServerClockTime(DateUtils::localTime()), overdueMinutes,
                                      upcomingMinutes);
}

QString alarmNoticeName(Num alarmId) { return "alarm" + alarmId.toString(); }

} // namespace

Reminders::Reminders(QObject *parent)
    : QObject(parent)
    // The intervals are in seconds.
    , alarmTask(PeriodicTask::aboutOneMinute, [this] { showDueAlarms(); })
    , reportErrorAndNewVersionCheckTask(30 * 60, [this] { checkForReportErrorsAndNewVersion(); })
    , businessDateFetchTask(30, [] { BusinessDay::fetchBusinessDate(); })
    , overdueAuditWarningTask(30, [this] { warnIfAuditOverdue(); })
    // Counts the seconds for the previous task, but only while the hotel has turned the warning on.
    , taskCountingSecondsToAuditWarning(1, [this] { countSecondToAuditWarningIfEnabled(); })
{
    connect(&NotificationUtil::getInstance(), &NotificationUtil::sharedSettingReceived, this,
            &Reminders::offerToUseReceivedSetting);
    connect(&MessageCentre::getInstance(), &MessageCentre::messagesChanged, this, [this] {
        removeNoticesOfAnsweredAlarms();
        removeNoticesOfPostponedAlarms();
        showDueAlarms(New);
    });
}

// The user may have answered an alarm in the list of messages or on another workstation.
void Reminders::removeNoticesOfAnsweredAlarms()
{
    for (const auto &message : MessageCentre::getInstance().doneMessages())
        if (message.metaType() == QMetaType::fromType<AlarmClock>())
            NoticeBar::removeNotice(alarmNoticeName(value(message, "id").value<Num>()));
}

// A postponed alarm is shown again at its new time.
void Reminders::removeNoticesOfPostponedAlarms()
{
    for (const auto &alarm : std::as_const(allAlarms())) {
        const auto shownTime = shownAlarmTimes.constFind(alarm.id.toString());
        if (shownTime != shownAlarmTimes.constEnd() && *shownTime != alarm.times) {
            shownAlarmTimes.erase(shownTime);
            NoticeBar::removeNotice(alarmNoticeName(alarm.id));
        }
    }
}

// The description of the setting is a text of this program. The sender's description isn't used, because it could be
// intended to deceive the user.
QString Reminders::createReceivedSettingQuestion(const AsyncMessageUtil::SharedSetting &setting,
                                                 const QString &workStation)
{
    const auto localSetting = LocalSettings::find(setting.key);
    const bool usesDefaultValue = setting.value.isEmpty() && localSetting;
    const auto value = usesDefaultValue ? localSetting->given : setting.value;
    return Language::text("message_setting_offered", value.simplified(),
                          localSetting ? Language::text(localSetting->caption) : QString(), workStation.simplified());
}

// Shows a notice in which the user can accept a setting from another workstation, such as the address of a shared
// printer.
void Reminders::offerToUseReceivedSetting(const AsyncMessageUtil::SharedSetting &setting,
                                          const QString &senderWorkStation)
{
    // Stores the offer until it is answered. Another user who logs in later may also answer it.
    const auto path = receivedSettingsStorePath();
    SealedStore::save(path, setting.key,
                      QVariantMap{{"key", setting.key}, {"value", setting.value}, {"workStation", senderWorkStation}});
    const auto removeOffer = [path, key = setting.key] { SealedStore::remove(path, key); };
    const auto acceptOffer = [setting, removeOffer] {
        LocalSettings::storeIfValid(setting.key, setting.value);
        removeOffer();
    };
    NoticeBar::showNotice("setting" + setting.key, createReceivedSettingQuestion(setting, senderWorkStation),
                          {{"yesLabel", {this, acceptOffer}}, {"noLabel", {this, removeOffer}}});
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
    const auto earliest = DateUtils::addMinutes(now, -overdueMinutes);
    const auto latest = DateUtils::addMinutes(now, upcomingMinutes);
    alarms.removeIf([&](const AlarmClock &alarm) {
        const bool isOutsidePeriod = alarm.times < earliest || alarm.times > latest;
        return !alarm.times.isValid() || isOutsidePeriod;
    });
    std::ranges::stable_sort(alarms, {}, &AlarmClock::times);
    return alarms;
}

void Reminders::showDueAlarms(AlarmFilter filter)
{
    auto alarms = findDueAlarms();
    const auto isRequested = [&](const AlarmClock &alarm) {
        return filter == All || !shownAlarmTimes.contains(alarm.id.toString());
    };
    if (std::ranges::none_of(alarms, isRequested))
        return;
    // If the user has answered an alarm with "Later", it isn't shown again together with a new alarm, but only in the
    // next minute.
    const auto isInBar = [](const AlarmClock &alarm) { return NoticeBar::hasNotice(alarmNoticeName(alarm.id)); };
    alarms.removeIf([&](const AlarmClock &alarm) { return !isRequested(alarm) && !isInBar(alarm); });
    for (const auto &alarm : std::as_const(alarms))
        shownAlarmTimes[alarm.id.toString()] = alarm.times;
    // If the bar already shows all of them, keeps the older alarms that the user hasn't answered behind them.
    const bool areAllInBar = std::ranges::all_of(alarms, isInBar);
    if (areAllInBar)
        for (const auto &alarm : std::as_const(allAlarms()))
            if (isInBar(alarm) && !alarms.contains(alarm))
                alarms << alarm;
    QList<NoticeBar::Notice> notices;
    for (const auto &alarm : std::as_const(alarms))
        notices << createAlarmNotice(alarm);
    NoticeBar::showNotices(notices);
    QApplication::beep();
}

NoticeBar::Notice Reminders::createAlarmNotice(const AlarmClock &alarm)
{
    const auto time = DateUtils::format(alarm.times, DateUtils::dayAndTimeMask);
    const Callback<> markAsDone{this, [this, alarm] { markAlarmAsDone(alarm); }};
    return {.name = alarmNoticeName(alarm.id),
            .text = Language::text("notice_reminder", time, alarm.body),
            // "Later" only removes the notice. The alarm is shown again in the next minute.
            .answers = {{"yes_deal", markAsDone}, {"notice_later"}},
            .priority = NoticeBar::WaitingGuest};
}

void Reminders::markAlarmAsDone(const AlarmClock &alarm)
{
    allAlarms().removeIf([&](const AlarmClock &other) { return other.id == alarm.id; });
    MessageCentre::getInstance().markMessagesAsDone({QVariant::fromValue(alarm)});
}

void Reminders::checkForReportErrorsAndNewVersion()
{
    const auto showReportErrors = [this](const QString &errors) {
        if (errors.isEmpty() || reportRebuildWindow)
            return;
        const Callback<> letUserRebuildReports{this, [this] { openReportRebuild(ReportsChosenByUser); }};
        NoticeBar::showNotice("reports", errors, {{"okLabel", letUserRebuildReports}});
    };
    // Runs in the background, so that the user can continue typing.
    const IgnoreFailuresScope background;
    LoginFacadeService::checkAuditReport({UserManager::sessionContext(), showReportErrors});
    if (mainWindowDependencies.checkVersion)
        mainWindowDependencies.checkVersion();
}

void Reminders::openReportRebuild(ReportSelection selection)
{
    if (reportRebuildWindow)
        return;
    const bool letsUserChooseReports = selection == ReportsChosenByUser;
    if (mainWindowDependencies.openReportRebuild)
        reportRebuildWindow = mainWindowDependencies.openReportRebuild(letsUserChooseReports);
    else
        showMissingFeatureMessage("handle_report_again");
}

void Reminders::countSecondToAuditWarningIfEnabled()
{
    const auto hours = hoursFromDayStartToAuditWarning();
    // "0" turns the warning off. Only an empty text means at the beginning of the day.
    const bool isWarningEnabled = !hours.isNull() && hours != "0";
    if (isWarningEnabled)
        overdueAuditWarningTask.countSecondAndRunIfDue();
}

bool Reminders::isAuditOverdue(const QDateTime &bizDate, const QString &hours, const QDateTime &now)
{
    bool isNumber = true; // an empty text stands for 0
    const double hoursAfterDayStart = hours.trimmed().isEmpty() ? 0 : hours.toDouble(&isNumber);
    if (!isNumber || !bizDate.isValid())
        return false;
    const auto warningTime = DateUtils::addDays(bizDate, hoursAfterDayStart / 24);
    return warningTime < now;
}

// The server's business date is midnight in the hotel's time zone. In another time zone, it isn't midnight.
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
    if (isBusinessDateToday())
        NoticeBar::removeNotice("bizdate"); // the warning that it isn't
    NoticeBar::showNotice(
        "day", Language::text("business_day_begun", DateUtils::format(DateUtils::bizDate, DateUtils::dateformat)), {},
        NoticeBar::MoneyOrBusinessDay);
    if (auto *area = Views::middleContent(); area && area->currentClient())
        area->currentClient()->handleNewBusinessDay();
}

void Reminders::showLoginReminders()
{
    for (const auto &offer : SealedStore::loadValuesOfOwner(receivedSettingsStorePath())) {
        const auto text = [&](const char *field) { return value(offer, field).toString(); };
        AsyncMessageUtil::SharedSetting setting;
        setting.key = text("key");
        setting.value = text("value");
        offerToUseReceivedSetting(setting, text("workStation"));
    }
    if (isTimeZoneDifferent(DateUtils::bizDate))
        NoticeBar::showNotice("zone", Language::text("time_zone_differs"), {}, NoticeBar::MoneyOrBusinessDay);
    else if (!isBusinessDateToday())
        NoticeBar::showNotice("bizdate", Language::text("bizdate_warning"), {}, NoticeBar::MoneyOrBusinessDay);
    const auto messageOfServer = UserManager::instance().alert;
    const auto openRebuildIfAboutReports = [this] {
        const bool isAboutReports = UserManager::instance().alertFlag == "1";
        if (isAboutReports)
            openReportRebuild(AllReports);
    };
    if (!messageOfServer.isEmpty())
        NoticeBar::showNotice("login", messageOfServer, {{"okLabel", {this, openRebuildIfAboutReports}}});
}
