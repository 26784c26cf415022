#pragma once

#include "base/reply.h"
#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/staff/session.h"
#include "remote/background.h"
#include "remote/patience.h"
#include "remote/service.h"

#include <QTimer>

// Rows of the hotel, each with its id, that may be what was sent.
using Alike = std::function<void(const Underway &sent, const Reply<QVariantList> &rows, const Reply<Fault> &failed)>;

// For what must reach the hotel once, however often it is sent: a check-in, a payment. When an answer fails to come, or
// the same is sent again, the hotel is first asked whether it has it. What it doesn't have may still be on its way:
// until that can't be any longer nothing else is sent for the same subject, and then only when the user says so.
// Whoever has an old copy of what arrived is told so.
template <class Answer>
class SendOnce
{
public:
    Underway request;
    std::function<void(Reply<Answer> done, Reply<Fault> failed)> send;
    // What was sent may differ from what is to be sent now. It goes by what nothing else has: its own moment, or the
    // records that it was to change.
    std::function<void(const Underway &sent, Reply<std::optional<Answer>> found, Reply<Fault> failed)> find = {};
    // Brings to what arrived what was changed since.
    std::function<void(Answer arrived, Reply<Answer> done, Reply<Fault> failed)> change = {};
    // In place of `find`, where the hotel makes a new record of it: those that look like it. The one that wasn't there
    // before it left is it, if `take` makes an answer of it.
    Alike alike = {};
    std::function<void(const Underway &sent, const QVariant &row, Reply<std::optional<Answer>> found,
                       Reply<Fault> failed)>
        take = takeRow;

    void operator()(const Reply<Answer> &done, const Reply<Fault> &told) const
    {
        const auto again = [=, *this] {
            // What the guest didn't pay on the phone needs the phone's next code.
            if (!request.onPhone || Underway::of(request.subject))
                (*this)(done, told);
        };
        const auto failed = Underway::orAgain(told, again);
        const auto claim = request.claim();
        const Reply<Answer> saved{owner(), [=, *this](const Answer &answer) {
                                      Q_UNUSED(claim)
                                      done(answer); // notes what is to follow
                                      request.close();
                                  }};
        const auto earlier = request.earlier();
        const bool isAnother = earlier && !earlier->isThis(request);
        const bool hasArrived = earlier && earlier->hasArrived() && !change;
        // Who wants the like of what arrived unheard may mean that one.
        const bool isMeant = hasArrived && earlier->key == request.key;
        if (!earlier || (isAnother && !isMeant && (earlier->isDone || hasArrived))) {
            if (hasArrived)
                earlier->putAside();
            return sendNow(saved, failed);
        }
        const bool isAwaited = !claim && !earlier->isDone && isAnother; // whoever sent it hears of it
        if (isAwaited || (earlier->isDone && change))
            return failed(earlier->fault());
        const Reply<> anew{owner(), carried([=, *this] { (*this)(done, told); })};
        if (isAnother && !change)
            return settle(*earlier, anew, told);
        look(*earlier,
             {owner(),
              [=, *this](const Answer &found) {
                  if (earlier->subject != request.subject)
                      earlier->forget();
                  change ? change(found, saved, failed) : saved(found);
              }},
             earlier->faultBefore(request), hasArrived ? afterGone(*earlier, anew) : failed,
             {owner(), [=](const Fault &fault) { failed(earlier->unheard(fault)); }}, true);
    }

    // What else got lost for the subject is asked about by itself: whoever wants the next one says whether it goes
    // first or was never to be.
    void settle(const Underway &earlier, const Reply<> &next, const Reply<Fault> &told, bool isPosted = false) const
    {
        // Whoever looks again hears of it first, also where it has been found or posted meanwhile.
        const auto again = [=, *this] {
            const auto now = Underway::of(earlier.subject);
            now && now->isThis(earlier) ? settle(*now, next, told, isPosted) : next();
        };
        const auto failed = Underway::orAgain(told, again);
        auto missing = earlier.faultFirst(request);
        const auto before = [=, *this](const Reply<> &next) {
            return Reply<>{owner(), [=, *this] { earlier.isStill() ? sendKept(earlier, next, failed) : next(); }};
        };
        if (earlier.isWhole()) {
            missing.earlierFirst = before(next);
            missing.earlierAlone = before({owner(), [=, *this] { settle(earlier, next, told, true); }});
        }
        look(earlier,
             {owner(),
              [=, *this](const Answer &answer) {
                  earlier.keepForLines();
                  earlier.close(); // the user now knows of it
                  auto there = isPosted ? earlier.posted() : earlier.arrived(request);
                  if constexpr (std::is_same_v<Answer, Num>)
                      there.extendedData["arrived"] = answer.toDouble();
                  failed(there);
              }},
             missing, earlier.isKnown() ? afterGone(earlier, next) : failed,
             {owner(), [=, isAnother = earlier.key != request.key](const Fault &fault) {
                  failed(earlier.unheard(fault, isAnother));
              }});
    }

    // Before something that isn't sent by this: `free` is called unless what got lost for the subject has arrived, or
    // still may.
    void before(const QString &subject, const Reply<> &free, const Reply<Fault> &told) const
    {
        const auto sent = Underway::of(subject);
        if (!sent || sent->isDone)
            return free();
        const auto again = [=, *this] { before(subject, free, told); };
        settle(*sent, {owner(), again}, Underway::earlierAlone(told));
    }

    // What can't arrive any longer goes as it was kept. Its answer may be a refusal, so that it's looked for as well.
    void sendKept(const Underway &lost, const Reply<> &done, const Reply<Fault> &failed) const
    {
        auto once = *this;
        once.send = [=, *this](const Reply<Answer> &done, const Reply<Fault> &failed) {
            const auto judge = [=](const std::optional<Answer> &found) {
                found ? done(*found) : failed(Underway::missing(Fault::business(lost.fault().faultString)));
            };
            const auto look = [=, *this](const QVariant &) { ask(lost, {owner(), judge}, failed); };
            const auto named = [=](Fault fault) {
                fault.faultString.prepend(lost.text + ": ");
                failed(fault);
            };
            lost.sendKept({owner(), look}, {owner(), named});
        };
        const auto claim = lost.claim();
        const auto close = [=](const Answer &) {
            if (claim)
                claim->release();
            lost.keepForLines();
            lost.close();
            done();
        };
        once.leave(lost, {owner(), close}, failed);
    }

    // Whether the hotel has it by now.
    void lookFor(const Underway &lost, const Reply<bool> &isThere, const Reply<Fault> &failed) const
    {
        ask(lost, {owner(), [isThere](const std::optional<Answer> &found) { isThere(found.has_value()); }}, failed);
    }

private:
    static void takeRow(const Underway &, const QVariant &row, const Reply<std::optional<Answer>> &found,
                        const Reply<Fault> &)
    {
        if constexpr (std::is_same_v<Answer, bool>)
            found(true);
        else if constexpr (std::is_same_v<Answer, Num>)
            found(Num(value(row, "id").toDouble()));
        else
            found({});
    }

    // What has arrived and isn't there any more, as somebody has released or reversed it, holds up nothing.
    static Reply<Fault> afterGone(const Underway &earlier, const Reply<> &next)
    {
        return {owner(), [=](const Fault &) {
                    earlier.forget();
                    next();
                }};
    }

    void sendNow(const Reply<Answer> &saved, const Reply<Fault> &failed) const
    {
        if (!alike)
            return leave(request, saved, failed);
        const auto go = [=, *this](const QVariantList &there) { leave(request.after(there), saved, failed); };
        alike(request, {owner(), carried(go)},
              {owner(), [failed](const Fault &fault) { failed(Underway::unsent(fault)); }});
    }

    void leave(Underway sent, const Reply<Answer> &saved, const Reply<Fault> &failed) const
    {
        sent.leave();
        const auto waiting = std::make_shared<Reply<Answer>>(saved); // for the first word of it
        const Reply<Answer> arrived{
            owner(), [waiting](const Answer &answer) { std::exchange(*waiting, Reply<Answer>())(answer); }};
        if (Background::current() && !sent.onPhone)
            lookMeanwhile(sent, waiting);
        const SentCalls left;
        send(arrived, {owner(), [=, *this](const Fault &fault) {
                           const auto found = std::exchange(*waiting, Reply<Answer>());
                           if (!found)
                               return;
                           if (Underway::isRefused(fault)) {
                               sent.forget();
                               return failed(fault);
                           }
                           sent.unanswered(fault);
                           // Where the server itself failed nothing is on its way any more: what it doesn't have now
                           // it never got.
                           const bool hasEnded = fault.kind == Fault::Server && !sent.onPhone;
                           const auto now = Underway::of(sent.subject).value_or(sent);
                           look(now, found, hasEnded ? Underway::missing(fault) : now.fault(), failed,
                                {owner(), [=](const Fault &) { failed(now.unheard(fault)); }}, true);
                       }});
        sent.keepCall(left.calls);
    }

    // In the background nobody can end the waiting for an answer that is lost.
    void lookMeanwhile(const Underway &sent, const std::shared_ptr<Reply<Answer>> &waiting) const
    {
        QTimer::singleShot(silence, owner(), [=, *this] {
            if (!*waiting)
                return;
            const auto goOn = [=, *this](const std::optional<Answer> &found) {
                found ? std::exchange(*waiting, Reply<Answer>())(*found) : lookMeanwhile(sent, waiting);
            };
            const Unheard background;
            ask(sent, {owner(), goOn}, {owner(), [goOn](const Fault &) { goOn({}); }});
        });
    }

    // Who hears only that it is done is told where the hotel doesn't say by whom.
    void look(const Underway &sent, const Reply<Answer> &found, const Fault &missing, const Reply<Fault> &failed,
              const Reply<Fault> &unknown, bool tellsUnnamed = false) const
    {
        ask(sent,
            {owner(),
             [=](const std::optional<Answer> &answer) {
                 if (answer)
                     return found(*answer);
                 if (!Underway::isOpen(missing))
                     sent.forget();
                 failed(missing);
             }},
            unknown, tellsUnnamed);
    }

    void ask(const Underway &sent, const Reply<std::optional<Answer>> &found, const Reply<Fault> &failed,
             bool tellsUnnamed = false) const
    {
        if (find)
            return find(sent, found, failed);
        const auto look = [=, *this](const QVariantList &rows) {
            takeFirst(sent, sent.newOf(rows), found, failed, tellsUnnamed);
        };
        alike(sent, {owner(), look}, failed);
    }

    void takeFirst(const Underway &sent, const QVariantList &rows, const Reply<std::optional<Answer>> &found,
                   const Reply<Fault> &failed, bool tellsUnnamed) const
    {
        if (rows.isEmpty())
            return found({});
        const auto orNext = [=, *this](const std::optional<Answer> &answer) {
            // A list may not say who made it.
            const auto it = answer ? QVariant::fromValue(*answer) : QVariant();
            if (!answer || !sent.isMine(it))
                return takeFirst(sent, rows.mid(1), found, failed, tellsUnnamed);
            const bool isUnnamed = Underway::makerOf(rows.first()).isEmpty() && Underway::makerOf(it).isEmpty();
            if (tellsUnnamed && isUnnamed && !sent.onPhone && Underway::unnamed)
                Underway::unnamed(sent);
            found(answer);
        };
        take(sent, rows.first(), {owner(), orNext}, failed);
    }

    static const QObject *owner() { return UserManager::whileLoggedIn(); }
};

// The same for what answers nothing; `find` says whether the hotel has it.
using SendChange = std::function<void(Reply<> done, Reply<Fault> failed)>;
using FindChange = std::function<void(const Underway &sent, Reply<bool> found, Reply<Fault> failed)>;
SendOnce<bool> foundBy(const FindChange &find);
void sendOnce(const Underway &request, const SendChange &send, const FindChange &find, const Reply<> &done,
              const Reply<Fault> &failed);
// For what the hotel makes a new record of.
void sendNewOnce(const Underway &request, const SendChange &send, const Alike &alike, const Reply<> &done,
                 const Reply<Fault> &failed);

// What got lost is looked for after another start of the program, too, by what its subject begins with.
struct LostKind
{
    enum Whose { Nobody, Guest, Receivable }; // whose number the subject ends with
    template <class Answer>
    LostKind(const char *subject, Whose whose, const SendOnce<Answer> &once)
        : subject(QLatin1String(subject))
        , whose(whose)
        , lookFor([once](const auto &...how) { once.lookFor(how...); })
        , sendKept([once](const auto &...how) { once.sendKept(how...); })
        , settle([once](const auto &...how) { once.settle(how...); })
    {
        all() << this;
    }
    Q_DISABLE_COPY(LostKind)
    static const LostKind *of(const Underway &lost);

    const QLatin1String subject;
    const Whose whose;
    const std::function<void(const Underway &lost, const Reply<bool> &isThere, const Reply<Fault> &failed)> lookFor;
    const std::function<void(const Underway &lost, const Reply<> &done, const Reply<Fault> &failed)> sendKept;
    const std::function<void(const Underway &lost, const Reply<> &next, const Reply<Fault> &told)> settle;

private:
    static QList<const LostKind *> &all();
};
