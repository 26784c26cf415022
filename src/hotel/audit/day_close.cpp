#include "hotel/audit/day_close.h"

#include "base/date_utils.h"
#include "hotel/audit/audit_service.h"
#include "hotel/audit/business_day.h"
#include "hotel/calls/send_once.h"
#include "local/language_util.h"
#include "local/options.h"

namespace {

const QString subject = QStringLiteral("night_audit ");

// Where the hotel is: still at this day, with its processes, or at the next one.
void askHotel(const QDateTime &day, const Reply<QDateTime, QList<AuditProcess>> &answer, const Reply<Fault> &failed)
{
    const auto list = [=](const QDateTime &today) {
        if (today > day)
            return answer(today, {});
        FAuditFacadeService::findAuditProcessesForAudit(
            UserManager::getWorkStationCode(),
            {UserManager::whileLoggedIn(), [=](const QList<AuditProcess> &rows) { answer(today, rows); }}, failed);
    };
    SysOptionFacadeService::findBizDate({UserManager::whileLoggedIn(), list}, failed);
}

bool isDone(const Underway &part, const QDateTime &today, const QList<AuditProcess> &rows)
{
    return today.toString("yyyy-MM-dd") > part.key || std::ranges::any_of(rows, [&](const AuditProcess &row) {
               return row.isDone == "T" && part.subject == subject + row.id.toString();
           });
}

// What was under way when a day ended has arrived.
void forgetEarlierNights(const QDateTime &day)
{
    for (const auto &sent : Underway::all())
        if (sent.subject.startsWith(subject) && sent.key < day.toString("yyyy-MM-dd"))
            sent.forget();
}

} // namespace

std::optional<AuditStep> heldBy(const QList<AuditStep> &steps, int place)
{
    for (const auto &step : steps.mid(0, place))
        if (step.isMustZero == "T" && step.countNum > 0)
            return step;
    return {};
}

std::chrono::milliseconds DayClose::patience = std::chrono::seconds(20);

DayClose::DayClose(QObject *login)
    : QObject(login)
{
    connect(&slow, &QTimer::timeout, this, &DayClose::lookAfter);
    // Why a day didn't end here says nothing once it has ended elsewhere.
    dayBegun = DateUtils::bizDate.addNotifier([this] {
        isLate = false;
        if (now == Stopped)
            set(Resting);
    });
}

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

QString DayClose::currentName() const
{
    const int place = current();
    return place < rows.size() ? LanguageUtil::localName(rows[place].descript, rows[place].descriptEn)
                               : Language::text("night_audit_date");
}

Underway DayClose::part() const
{
    const int place = current();
    Underway part;
    part.subject = subject + (place < rows.size() ? rows[place].id.toString() : QStringLiteral("date"));
    part.key = day.toString("yyyy-MM-dd");
    part.text = currentName();
    return part;
}

void DayClose::set(State state, const QString &reason)
{
    now = state;
    why = reason;
    if (now == Running)
        slow.start(patience);
    else
        slow.stop();
    Q_EMIT changed();
}

void DayClose::run(const QDateTime &ended)
{
    if (isUnderway())
        return;
    sendsAgain = std::exchange(isLate, false);
    day = ended;
    set(Running);
    look();
}

void DayClose::look()
{
    const int mine = ++turn;
    askHotel(day,
             {this,
              [this, mine](const QDateTime &today, const QList<AuditProcess> &found) {
                  if (mine != turn)
                      return;
                  rows = found;
                  forgetEarlierNights(today);
                  if (today > day) {
                      set(Resting);
                      BusinessDay::begin(today);
                      return void(Q_EMIT finished());
                  }
                  set(Running);
                  send();
              }},
             {this, [this, mine](const Fault &fault) {
                  if (mine == turn)
                      stop(fault);
              }});
}

// What the hotel says against it is for the user; a hotel that isn't reached, or wants the password first, is asked
// again.
void DayClose::stop(const Fault &fault)
{
    if (fault.kind == Fault::Business || fault.kind == Fault::Server)
        return set(Stopped, faultText(fault));
    set(Waiting);
    retry(&DayClose::look);
}

void DayClose::retry(void (DayClose::*next)())
{
    QTimer::singleShot(3000, this, [this, next, mine = turn] {
        if (mine == turn)
            (this->*next)();
    });
}

void DayClose::send()
{
    const int mine = ++turn;
    const auto update = [this, place = current()](const Reply<bool> &done, const Reply<Fault> &failed) {
        auto *login = UserManager::whileLoggedIn();
        if (place < rows.size())
            FAuditFacadeService::updateAuditProcess(rows[place].id,
                                                    {login, [done](const AuditProcess &) { done(true); }}, failed);
        else
            FAuditFacadeService::updateBizDate({login, [done](const QDateTime &) { done(true); }}, failed);
    };
    const auto find = [day = day](const Underway &sent, const Reply<std::optional<bool>> &found,
                                  const Reply<Fault> &failed) {
        askHotel(day,
                 {UserManager::whileLoggedIn(),
                  [=](const QDateTime &today, const QList<AuditProcess> &rows) {
                      found(isDone(sent, today, rows) ? std::optional(true) : std::nullopt);
                  }},
                 failed);
    };
    SendOnce<bool>{.request = part(), .send = update, .find = find}({this,
                                                                     [this, mine](bool) {
                                                                         if (mine == turn)
                                                                             look();
                                                                     }},
                                                                    {this, [this, mine](const Fault &fault) {
                                                                         if (mine == turn)
                                                                             failed(fault);
                                                                     }});
}

// The hotel may have gone on long ago.
void DayClose::lookAfter()
{
    askHotel(day,
             {this,
              [this, mine = turn, part = part()](const QDateTime &today, const QList<AuditProcess> &found) {
                  if (mine != turn || !isDone(part, today, found))
                      return;
                  part.close();
                  look();
              }},
             {this, [](const Fault &) {}});
}

void DayClose::failed(const Fault &fault)
{
    if (!Underway::isOpen(fault))
        return stop(fault);
    if (!Underway::mayResend(fault)) {
        set(Waiting);
        return retry(&DayClose::send);
    }
    // The hotel never got it, and it can't arrive any more: the user has read so and goes on.
    if (std::exchange(sendsAgain, false)) {
        for (const auto &sent : Underway::of(fault))
            sent.forget();
        return send();
    }
    isLate = true;
    set(Stopped, fault.faultString);
}
