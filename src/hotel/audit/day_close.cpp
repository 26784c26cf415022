#include "hotel/audit/day_close.h"

#include "base/date_utils.h"
#include "hotel/audit/audit_service.h"
#include "hotel/audit/business_day.h"
#include "hotel/calls/send_once.h"
#include "local/language_util.h"
#include "local/options.h"

#include <QTimer>

namespace {

constexpr auto subject = "night_audit ";

// The same for the same part of the same night.
Underway partOf(const QDateTime &day, const QString &part, const QString &text)
{
    Underway request;
    request.subject = subject + part;
    request.key = day.toString("yyyy-MM-dd");
    request.text = text;
    return request;
}

// What was under way when a day ended has arrived.
void forgetEarlierNights(const QDateTime &day)
{
    for (const auto &sent : Underway::all())
        if (sent.subject.startsWith(QLatin1String(subject)) && sent.key < day.toString("yyyy-MM-dd"))
            sent.forget();
}

void askDay(const Reply<QDateTime> &answer, const Reply<Fault> &failed)
{
    SysOptionFacadeService::findBizDate(answer, failed);
}

} // namespace

std::optional<AuditStep> heldBy(const QList<AuditStep> &steps, int place)
{
    for (const auto &step : steps.mid(0, place))
        if (step.isMustZero == "T" && step.countNum > 0)
            return step;
    return {};
}

DayClose::DayClose(QObject *login)
    : QObject(login)
{}

DayClose *DayClose::ofThisLogin()
{
    static QPointer<DayClose> close;
    if (!close)
        close = new DayClose(UserManager::whileLoggedIn());
    return close;
}

int DayClose::current() const
{
    const auto isDone = [](const AuditProcess &process) { return process.isDone == "T"; };
    return int(std::ranges::find_if_not(rows, isDone) - rows.begin());
}

void DayClose::set(State state, const QString &reason)
{
    now = state;
    why = reason;
    Q_EMIT changed();
}

void DayClose::run()
{
    if (isUnderway())
        return;
    sendsAgain = std::exchange(isLate, false);
    day = DateUtils::bizDate;
    set(Running);
    look();
}

// The hotel says where it is.
void DayClose::look()
{
    const Reply<Fault> unheard{this, [this](const Fault &fault) { set(Stopped, faultText(fault)); }};
    askDay({this,
            [this, unheard](const QDateTime &today) {
                if (today > day)
                    return end(today);
                forgetEarlierNights(day);
                FAuditFacadeService::findAuditProcessesForAudit(UserManager::getWorkStationCode(),
                                                                {this,
                                                                 [this](const QList<AuditProcess> &found) {
                                                                     rows = found;
                                                                     set(Running);
                                                                     next();
                                                                 }},
                                                                unheard);
            }},
           unheard);
}

void DayClose::next()
{
    const int place = current();
    if (place == rows.size())
        return changeDate();
    const auto process = rows[place];
    const auto isDone = [day = day, id = process.id](const Underway &, const Reply<std::optional<AuditProcess>> &found,
                                                     const Reply<Fault> &failed) {
        const auto look = [=](const QList<AuditProcess> &rows) {
            for (const auto &row : rows)
                if (row.id == id && row.isDone == "T")
                    return found(row);
            found({});
        };
        FAuditFacadeService::findAuditProcessesForAudit(UserManager::getWorkStationCode(),
                                                        {UserManager::whileLoggedIn(), look}, failed);
    };
    SendOnce<AuditProcess>{
        .request = partOf(day, process.id.toString(), LanguageUtil::localName(process.descript, process.descriptEn)),
        .send =
            [id = process.id](const Reply<AuditProcess> &done, const Reply<Fault> &failed) {
                FAuditFacadeService::updateAuditProcess(id, done, failed);
            },
        .find = isDone}({this,
                         [this, place](const AuditProcess &done) {
                             auto &row = rows[place];
                             row.isDone = "T";
                             row.startTime = done.startTime;
                             row.duration = done.durationPre;
                             set(Running);
                             next();
                         }},
                        {this, [this](const Fault &fault) { failed(fault); }});
}

void DayClose::changeDate()
{
    const auto isNext = [day = day](const Underway &, const Reply<std::optional<QDateTime>> &found,
                                    const Reply<Fault> &failed) {
        askDay({UserManager::whileLoggedIn(),
                [=](const QDateTime &today) { found(today > day ? std::optional(today) : std::nullopt); }},
               failed);
    };
    SendOnce<QDateTime>{.request = partOf(day, "date", Language::text("night_audit_date")),
                        .send = [](const Reply<QDateTime> &done,
                                   const Reply<Fault> &failed) { FAuditFacadeService::updateBizDate(done, failed); },
                        .find = isNext}({this, [this](const QDateTime &next) { end(next); }},
                                        {this, [this](const Fault &fault) { failed(fault); }});
}

void DayClose::end(const QDateTime &next)
{
    forgetEarlierNights(next);
    rows.clear();
    set(Resting);
    BusinessDay::begin(next);
    Q_EMIT finished(next);
}

void DayClose::failed(const Fault &fault)
{
    if (!Underway::isOpen(fault))
        return set(Stopped, faultText(fault));
    if (!Underway::mayResend(fault)) {
        set(Waiting, fault.faultString);
        return QTimer::singleShot(3000, this, [this] { next(); });
    }
    // The hotel never got it, and it can't arrive any more: the user has read so and goes on.
    if (std::exchange(sendsAgain, false)) {
        for (const auto &sent : Underway::of(fault))
            sent.forget();
        return next();
    }
    isLate = true;
    set(Stopped, fault.faultString);
}
