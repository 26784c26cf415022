#pragma once

#include "base/callback.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "remote/service.h"
#include "remote/with_timeout.h"

#include <QTimer>

// Rows of the hotel, each with its id, that may be what was sent.
using FetchCandidates =
    std::function<void(const PendingRequest &sent, const Callback<QVariantList> &rows, const Callback<Fault> &failed)>;

// For what must reach the hotel once, however often it is sent: a check-in, a payment. When an answer fails to come, or
// the same is sent again, the hotel is first asked whether it has it. What it doesn't have may still be on its way:
// until that can't be any longer nothing else is sent for the same subject, and then only when the user says so.
// Whoever has an old copy of what arrived is told so.
template <class Answer>
class SendOnce
{
public:
    PendingRequest request;
    std::function<void(Callback<Answer> done, Callback<Fault> failed)> send;
    // What was sent may differ from what is to be sent now. It goes by what nothing else has: its own moment, or the
    // records that it was to change.
    std::function<void(const PendingRequest &sent, Callback<std::optional<Answer>> found, Callback<Fault> failed)>
        findOnServer = {};
    // Brings to what arrived what was changed since.
    std::function<void(Answer arrived, Callback<Answer> done, Callback<Fault> failed)> updateExisting = {};
    // In place of `find`, where the hotel makes a new record of it: those that look like it. The one that wasn't there
    // before it left is it, if `take` makes an answer of it.
    FetchCandidates fetchCandidates = {};
    std::function<void(const PendingRequest &sent, const QVariant &row, Callback<std::optional<Answer>> found,
                       Callback<Fault> failed)>
        matchCandidate = acceptCandidate;

    void operator()(const Callback<Answer> &done, const Callback<Fault> &told) const
    {
        const auto again = [=, *this] {
            // What the guest didn't pay on the phone needs the phone's next code.
            if (!request.onPhone || PendingRequest::find(request.subject))
                (*this)(done, told);
        };
        const auto failed = PendingRequest::withRetry(told, again);
        const auto claim = request.claim();
        const Callback<Answer> saved{owner(), [=, *this](const Answer &answer) {
                                         Q_UNUSED(claim)
                                         done(answer); // notes what is to follow
                                         request.markDone();
                                     }};
        const auto earlier = request.findEarlier();
        const bool isAnother = earlier && !earlier->isSameRequest(request);
        const bool hasArrived = earlier && earlier->isFoundOnServer() && !updateExisting;
        // Who wants the like of what arrived unheard may mean that one.
        const bool isMeant = hasArrived && earlier->key == request.key;
        if (!earlier || (isAnother && !isMeant && (earlier->isDone || hasArrived))) {
            if (hasArrived)
                earlier->archive();
            return sendNow(saved, failed);
        }
        const bool isAwaited = !claim && !earlier->isDone && isAnother; // whoever sent it hears of it
        if (isAwaited || (earlier->isDone && updateExisting))
            return failed(earlier->fault());
        const Callback<> anew{owner(), inCallContext([=, *this] { (*this)(done, told); })};
        if (isAnother && !updateExisting)
            return resolveEarlier(*earlier, anew, told);
        findOrFail(*earlier,
                   {owner(),
                    [=, *this](const Answer &found) {
                        if (earlier->subject != request.subject)
                            earlier->discard();
                        updateExisting ? updateExisting(found, saved, failed) : saved(found);
                    }},
                   earlier->faultForNewerCopy(request), hasArrived ? discardAndContinue(*earlier, anew) : failed,
                   {owner(), [=](const Fault &fault) { failed(earlier->unverifiedFault(fault)); }}, true);
    }

    // What else got lost for the subject is asked about by itself: whoever wants the next one says whether it goes
    // first or was never to be.
    void resolveEarlier(const PendingRequest &earlier, const Callback<> &next, const Callback<Fault> &told,
                        bool isPosted = false) const
    {
        // Whoever looks again hears of it first, also where it has been found or posted meanwhile.
        const auto again = [=, *this] {
            const auto now = PendingRequest::find(earlier.subject);
            now && now->isSameRequest(earlier) ? resolveEarlier(*now, next, told, isPosted) : next();
        };
        const auto failed = PendingRequest::withRetry(told, again);
        auto missing = earlier.faultForNextRequest(request);
        const auto before = [=, *this](const Callback<> &next) {
            return Callback<>{owner(),
                              [=, *this] { earlier.isStillPending() ? resend(earlier, next, failed) : next(); }};
        };
        if (earlier.canResend()) {
            missing.resendEarlierAndRetry = before(next);
            missing.resendEarlier = before({owner(), [=, *this] { resolveEarlier(earlier, next, told, true); }});
        }
        findOrFail(earlier,
                   {owner(),
                    [=, *this](const Answer &answer) {
                        earlier.archiveForSettledLines();
                        earlier.markDone(); // the user now knows of it
                        auto there = isPosted ? earlier.resentFault() : earlier.alreadySentFault(request);
                        if constexpr (std::is_same_v<Answer, Num>)
                            there.extendedData["arrived"] = answer.toDouble();
                        failed(there);
                    }},
                   missing, earlier.isProcessed() ? discardAndContinue(earlier, next) : failed,
                   {owner(), [=, isAnother = earlier.key != request.key](const Fault &fault) {
                        failed(earlier.unverifiedFault(fault, isAnother));
                    }});
    }

    // Before something that isn't sent by this: `free` is called unless what got lost for the subject has arrived, or
    // still may.
    void ensureNonePending(const QString &subject, const Callback<> &free, const Callback<Fault> &told) const
    {
        const auto sent = PendingRequest::find(subject);
        if (!sent || sent->isDone)
            return free();
        const auto again = [=, *this] { ensureNonePending(subject, free, told); };
        resolveEarlier(*sent, {owner(), again}, PendingRequest::offerResendOfEarlierOnly(told));
    }

    // What can't arrive any longer goes as it was kept. Its answer may be a refusal, so that it's looked for as well.
    void resend(const PendingRequest &lost, const Callback<> &done, const Callback<Fault> &failed) const
    {
        auto once = *this;
        once.send = [=, *this](const Callback<Answer> &done, const Callback<Fault> &failed) {
            const auto judge = [=](const std::optional<Answer> &found) {
                found ? done(*found)
                      : failed(PendingRequest::markNotReceived(Fault::businessFault(lost.fault().faultString)));
            };
            const auto look = [=, *this](const QVariant &) { findSent(lost, {owner(), judge}, failed); };
            const auto named = [=](Fault fault) {
                fault.faultString.prepend(lost.text + ": ");
                failed(fault);
            };
            lost.resend({owner(), look}, {owner(), named});
        };
        const auto claim = lost.claim();
        const auto close = [=](const Answer &) {
            if (claim)
                claim->release();
            lost.archiveForSettledLines();
            lost.markDone();
            done();
        };
        once.recordAndSend(lost, {owner(), close}, failed);
    }

    // Whether the hotel has it by now.
    void fetchIsProcessed(const PendingRequest &lost, const Callback<bool> &isThere,
                          const Callback<Fault> &failed) const
    {
        findSent(lost, {owner(), [isThere](const std::optional<Answer> &found) { isThere(found.has_value()); }},
                 failed);
    }

private:
    static void acceptCandidate(const PendingRequest &, const QVariant &row,
                                const Callback<std::optional<Answer>> &found, const Callback<Fault> &)
    {
        if constexpr (std::is_same_v<Answer, bool>)
            found(true);
        else if constexpr (std::is_same_v<Answer, Num>)
            found(Num(value(row, "id").toDouble()));
        else
            found({});
    }

    // What has arrived and isn't there any more, as somebody has released or reversed it, holds up nothing.
    static Callback<Fault> discardAndContinue(const PendingRequest &earlier, const Callback<> &next)
    {
        return {owner(), [=](const Fault &) {
                    earlier.discard();
                    next();
                }};
    }

    void sendNow(const Callback<Answer> &saved, const Callback<Fault> &failed) const
    {
        if (!fetchCandidates)
            return recordAndSend(request, saved, failed);
        const auto go = [=, *this](const QVariantList &there) {
            recordAndSend(request.excludingRows(there), saved, failed);
        };
        fetchCandidates(request, {owner(), inCallContext(go)},
                        {owner(), [failed](const Fault &fault) { failed(PendingRequest::markNotSent(fault)); }});
    }

    void recordAndSend(PendingRequest sent, const Callback<Answer> &saved, const Callback<Fault> &failed) const
    {
        sent.saveAsSent();
        const auto waiting = std::make_shared<Callback<Answer>>(saved); // for the first word of it
        const Callback<Answer> arrived{
            owner(), [waiting](const Answer &answer) { std::exchange(*waiting, Callback<Answer>())(answer); }};
        if (BackgroundScope::current() && !sent.onPhone)
            pollWhileWaiting(sent, waiting);
        const CallRecorder left;
        send(arrived, {owner(), [=, *this](const Fault &fault) {
                           const auto found = std::exchange(*waiting, Callback<Answer>());
                           if (!found)
                               return;
                           if (PendingRequest::isNotProcessed(fault)) {
                               sent.discard();
                               return failed(fault);
                           }
                           sent.markUnanswered(fault);
                           // Where the server itself failed nothing is on its way any more: what it doesn't have now
                           // it never got.
                           const bool hasEnded = fault.kind == Fault::Server && !sent.onPhone;
                           const auto now = PendingRequest::find(sent.subject).value_or(sent);
                           findOrFail(now, found, hasEnded ? PendingRequest::markNotReceived(fault) : now.fault(),
                                      failed, {owner(), [=](const Fault &) { failed(now.unverifiedFault(fault)); }},
                                      true);
                       }});
        sent.saveCall(left.calls);
    }

    // In the background nobody can end the waiting for an answer that is lost.
    void pollWhileWaiting(const PendingRequest &sent, const std::shared_ptr<Callback<Answer>> &waiting) const
    {
        QTimer::singleShot(connectionCheckDelay, owner(), [=, *this] {
            if (!*waiting)
                return;
            const auto goOn = [=, *this](const std::optional<Answer> &found) {
                found ? std::exchange(*waiting, Callback<Answer>())(*found) : pollWhileWaiting(sent, waiting);
            };
            const IgnoreFailures background;
            findSent(sent, {owner(), goOn}, {owner(), [goOn](const Fault &) { goOn({}); }});
        });
    }

    // Who hears only that it is done is told where the hotel doesn't say by whom.
    void findOrFail(const PendingRequest &sent, const Callback<Answer> &found, const Fault &missing,
                    const Callback<Fault> &failed, const Callback<Fault> &unknown, bool tellsUnnamed = false) const
    {
        findSent(sent,
                 {owner(),
                  [=](const std::optional<Answer> &answer) {
                      if (answer)
                          return found(*answer);
                      if (!PendingRequest::isPendingFault(missing))
                          sent.discard();
                      failed(missing);
                  }},
                 unknown, tellsUnnamed);
    }

    void findSent(const PendingRequest &sent, const Callback<std::optional<Answer>> &found,
                  const Callback<Fault> &failed, bool tellsUnnamed = false) const
    {
        if (findOnServer)
            return findOnServer(sent, found, failed);
        const auto look = [=, *this](const QVariantList &rows) {
            matchFirstCandidate(sent, sent.newRows(rows), found, failed, tellsUnnamed);
        };
        fetchCandidates(sent, {owner(), look}, failed);
    }

    void matchFirstCandidate(const PendingRequest &sent, const QVariantList &rows,
                             const Callback<std::optional<Answer>> &found, const Callback<Fault> &failed,
                             bool tellsUnnamed) const
    {
        if (rows.isEmpty())
            return found({});
        const auto orNext = [=, *this](const std::optional<Answer> &answer) {
            // A list may not say who made it.
            const auto it = answer ? QVariant::fromValue(*answer) : QVariant();
            if (!answer || !sent.isCreatedByUser(it))
                return matchFirstCandidate(sent, rows.mid(1), found, failed, tellsUnnamed);
            const bool isUnnamed =
                PendingRequest::creatorOf(rows.first()).isEmpty() && PendingRequest::creatorOf(it).isEmpty();
            if (tellsUnnamed && isUnnamed && !sent.onPhone && PendingRequest::onUnknownCreator)
                PendingRequest::onUnknownCreator(sent);
            found(answer);
        };
        matchCandidate(sent, rows.first(), {owner(), orNext}, failed);
    }

    static const QObject *owner() { return UserManager::sessionContext(); }
};

// The same for what answers nothing; `find` says whether the hotel has it.
using SendChange = std::function<void(Callback<> done, Callback<Fault> failed)>;
using FindSentChange = std::function<void(const PendingRequest &sent, Callback<bool> found, Callback<Fault> failed)>;
SendOnce<bool> makeSendOnce(const FindSentChange &find);
void sendOnce(const PendingRequest &request, const SendChange &send, const FindSentChange &find, const Callback<> &done,
              const Callback<Fault> &failed);
// For what the hotel makes a new record of.
void createOnce(const PendingRequest &request, const SendChange &send, const FetchCandidates &alike,
                const Callback<> &done, const Callback<Fault> &failed);

// What got lost is looked for after another start of the program, too, by what its subject begins with.
struct RequestKind
{
    enum AccountType { NoAccount, Guest, Receivable }; // whose number the subject ends with
    template <class Answer>
    RequestKind(const char *subject, AccountType whose, const SendOnce<Answer> &once)
        : subjectPrefix(QLatin1String(subject))
        , accountType(whose)
        , fetchIsProcessed([once](const auto &...how) { once.fetchIsProcessed(how...); })
        , resend([once](const auto &...how) { once.resend(how...); })
        , resolveEarlier([once](const auto &...how) { once.resolveEarlier(how...); })
    {
        all() << this;
    }
    Q_DISABLE_COPY(RequestKind)
    static const RequestKind *find(const PendingRequest &lost);

    const QLatin1String subjectPrefix;
    const AccountType accountType;
    const std::function<void(const PendingRequest &lost, const Callback<bool> &isThere, const Callback<Fault> &failed)>
        fetchIsProcessed;
    const std::function<void(const PendingRequest &lost, const Callback<> &done, const Callback<Fault> &failed)> resend;
    const std::function<void(const PendingRequest &lost, const Callback<> &next, const Callback<Fault> &told)>
        resolveEarlier;

private:
    static QList<const RequestKind *> &all();
};
