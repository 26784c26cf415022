#pragma once

#include "base/callback.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "remote/service.h"
#include "remote/with_timeout.h"

#include <QTimer>

// Fetches server records that may be the result of a request. Each row must contain the record's id.
using FetchCandidates =
    std::function<void(const PendingRequest &sent, const Callback<QVariantList> &rows, const Callback<Fault> &failed)>;

// Sends a request that the server must process only once, such as a check-in or a payment. If the reply gets lost, or
// the user repeats the request, its result is first searched on the server. If there is none, the request may still be
// in transit. Until it can't arrive any more, no other request is sent for the same subject. After that, the user
// decides whether to send it again.
template <class Answer>
class SendOnce
{
public:
    PendingRequest request;
    std::function<void(Callback<Answer> done, Callback<Fault> failed)> send;
    // Searches the server for the result of `sent`, which may be an earlier request than `request`. It must compare
    // data that no other request has, such as the timestamp.
    std::function<void(const PendingRequest &sent, Callback<std::optional<Answer>> found, Callback<Fault> failed)>
        findOnServer = {};
    // Called if an earlier attempt has already created the record. Updates it with the changes that the user has made
    // since.
    std::function<void(Answer arrived, Callback<Answer> done, Callback<Fault> failed)> updateExisting = {};
    // Replaces `findOnServer` for requests that create a record. It fetches similar records, once before the request is
    // sent and once to find the result. The result is a record that is only in the second list and that
    // `matchCandidate` accepts.
    FetchCandidates fetchCandidates = {};
    std::function<void(const PendingRequest &sent, const QVariant &row, Callback<std::optional<Answer>> found,
                       Callback<Fault> failed)>
        matchCandidate = acceptCandidate;

    void operator()(const Callback<Answer> &done, const Callback<Fault> &reportFault) const
    {
        const auto again = [=, *this] {
            // A phone payment that wasn't paid can't be repeated like this, because it needs a new code from the
            // guest's phone.
            if (!request.onPhone || PendingRequest::find(request.subject))
                (*this)(done, reportFault);
        };
        const auto failed = PendingRequest::withRetry(reportFault, again);
        const auto claim = request.claim();
        const Callback<Answer> saved{owner(), [=, *this](const Answer &answer) {
                                         Q_UNUSED(claim)
                                         done(answer); // comes first, because it stores the tasks that follow
                                         request.markDone();
                                     }};
        const auto earlier = request.findEarlier();
        const bool isAnother = earlier && !earlier->isSameRequest(request);
        const bool hasArrived = earlier && earlier->isFoundOnServer() && !updateExisting;
        // The server has processed the earlier request, but its reply got lost. So the user may have entered it again.
        const bool isRepeated = hasArrived && earlier->key == request.key;
        if (!earlier || (isAnother && !isRepeated && (earlier->isDone || hasArrived))) {
            if (hasArrived)
                earlier->archive();
            return sendNow(saved, failed);
        }
        const bool isAwaited = !claim && !earlier->isDone && isAnother; // the earlier request is still being sent
        if (isAwaited || (earlier->isDone && updateExisting))
            return failed(earlier->fault());
        const Callback<> sendAgain{owner(), inCallContext([=, *this] { (*this)(done, reportFault); })};
        if (isAnother && !updateExisting)
            return resolveEarlier(*earlier, sendAgain, reportFault);
        findOrFail(*earlier,
                   {owner(),
                    [=, *this](const Answer &found) {
                        if (earlier->subject != request.subject)
                            earlier->discard();
                        updateExisting ? updateExisting(found, saved, failed) : saved(found);
                    }},
                   earlier->faultForNewerCopy(request), hasArrived ? discardAndContinue(*earlier, sendAgain) : failed,
                   {owner(), [=](const Fault &fault) { failed(earlier->unverifiedFault(fault)); }}, true);
    }

    // Finds out whether the server has processed an earlier request for the same subject whose reply got lost. If it
    // hasn't, the user decides whether that request is sent first or discarded.
    void resolveEarlier(const PendingRequest &earlier, const Callback<> &next, const Callback<Fault> &reportFault,
                        bool isPosted = false) const
    {
        // A retry first tells the user about the earlier request, even if that was found or sent in the meantime.
        const auto again = [=, *this] {
            const auto current = PendingRequest::find(earlier.subject);
            current && current->isSameRequest(earlier) ? resolveEarlier(*current, next, reportFault, isPosted) : next();
        };
        const auto failed = PendingRequest::withRetry(reportFault, again);
        auto missing = earlier.faultForNextRequest(request);
        const auto before = [=, *this](const Callback<> &next) {
            return Callback<>{owner(),
                              [=, *this] { earlier.isStillPending() ? resend(earlier, next, failed) : next(); }};
        };
        if (earlier.canResend()) {
            missing.resendEarlierAndRetry = before(next);
            missing.resendEarlier = before({owner(), [=, *this] { resolveEarlier(earlier, next, reportFault, true); }});
        }
        findOrFail(earlier,
                   {owner(),
                    [=, *this](const Answer &answer) {
                        earlier.archiveForSettledLines();
                        earlier.markDone(); // the fault below informs the user
                        auto fault = isPosted ? earlier.resentFault() : earlier.alreadySentFault(request);
                        if constexpr (std::is_same_v<Answer, Num>)
                            fault.extendedData["arrived"] = answer.toDouble();
                        failed(fault);
                    }},
                   missing, earlier.isProcessed() ? discardAndContinue(earlier, next) : failed,
                   {owner(), [=, isAnother = earlier.key != request.key](const Fault &fault) {
                        failed(earlier.unverifiedFault(fault, isAnother));
                    }});
    }

    // For code that changes the same record with another request. Calls `free` if no request for the subject is
    // pending. Otherwise that request is resolved first, see resolveEarlier().
    void ensureNonePending(const QString &subject, const Callback<> &free, const Callback<Fault> &reportFault) const
    {
        const auto sent = PendingRequest::find(subject);
        if (!sent || sent->isDone)
            return free();
        const auto again = [=, *this] { ensureNonePending(subject, free, reportFault); };
        resolveEarlier(*sent, {owner(), again}, PendingRequest::offerResendOfEarlierOnly(reportFault));
    }

    // Sends a lost request again with the arguments that were saved. Its reply doesn't show reliably whether the server
    // has accepted the request, so the result is then searched on the server.
    void resend(const PendingRequest &lost, const Callback<> &done, const Callback<Fault> &failed) const
    {
        auto once = *this;
        once.send = [=, *this](const Callback<Answer> &done, const Callback<Fault> &failed) {
            const auto finish = [=](const std::optional<Answer> &found) {
                found ? done(*found)
                      : failed(PendingRequest::markNotReceived(Fault::businessFault(lost.fault().faultString)));
            };
            const auto findResult = [=, *this](const QVariant &) { findSent(lost, {owner(), finish}, failed); };
            const auto named = [=](Fault fault) {
                fault.faultString.prepend(lost.text + ": ");
                failed(fault);
            };
            lost.resend({owner(), findResult}, {owner(), named});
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

    // Returns a fault handler for an earlier request that was processed, but whose result is no longer on the server,
    // for example because it was reversed. Discards that request and continues.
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
        const auto sendAfterRows = [=, *this](const QVariantList &rows) {
            recordAndSend(request.excludingRows(rows), saved, failed);
        };
        fetchCandidates(request, {owner(), inCallContext(sendAfterRows)},
                        {owner(), [failed](const Fault &fault) { failed(PendingRequest::markNotSent(fault)); }});
    }

    void recordAndSend(PendingRequest sent, const Callback<Answer> &saved, const Callback<Fault> &failed) const
    {
        sent.saveAsSent();
        const auto waiting = std::make_shared<Callback<Answer>>(saved); // gets the reply or the search result
        const Callback<Answer> arrived{
            owner(), [waiting](const Answer &answer) { std::exchange(*waiting, Callback<Answer>())(answer); }};
        if (BackgroundScope::current() && !sent.onPhone)
            pollWhileWaiting(sent, waiting);
        const CallRecorder recorder;
        send(arrived, {owner(), [=, *this](const Fault &fault) {
                           const auto found = std::exchange(*waiting, Callback<Answer>());
                           if (!found)
                               return;
                           if (PendingRequest::isNotProcessed(fault)) {
                               sent.discard();
                               return failed(fault);
                           }
                           sent.markUnanswered(fault);
                           // If the server itself has reported the fault, the request has arrived and isn't in transit
                           // any more.
                           const bool hasEnded = fault.kind == Fault::Server && !sent.onPhone;
                           const auto now = PendingRequest::find(sent.subject).value_or(sent);
                           findOrFail(now, found, hasEnded ? PendingRequest::markNotReceived(fault) : now.fault(),
                                      failed, {owner(), [=](const Fault &) { failed(now.unverifiedFault(fault)); }},
                                      true);
                       }});
        sent.saveCall(recorder.calls);
    }

    // Searches the server for the result at regular intervals, because no user can cancel a request in the background
    // if its reply gets lost.
    void pollWhileWaiting(const PendingRequest &sent, const std::shared_ptr<Callback<Answer>> &waiting) const
    {
        QTimer::singleShot(connectionCheckDelay, owner(), [=, *this] {
            if (!*waiting)
                return;
            const auto finishOrPoll = [=, *this](const std::optional<Answer> &found) {
                found ? std::exchange(*waiting, Callback<Answer>())(*found) : pollWhileWaiting(sent, waiting);
            };
            const IgnoreFailures background;
            findSent(sent, {owner(), finishOrPoll}, {owner(), [finishOrPoll](const Fault &) { finishOrPoll({}); }});
        });
    }

    // `tellsUnnamed`: warns the user if the record that was found names no creator, because a colleague may have
    // created it.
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
        const auto acceptOrTryNext = [=, *this](const std::optional<Answer> &answer) {
            // In some lists the rows don't name the creator, but the full record does.
            const auto record = answer ? QVariant::fromValue(*answer) : QVariant();
            if (!answer || !sent.isCreatedByUser(record))
                return matchFirstCandidate(sent, rows.mid(1), found, failed, tellsUnnamed);
            const bool isUnnamed =
                PendingRequest::creatorOf(rows.first()).isEmpty() && PendingRequest::creatorOf(record).isEmpty();
            if (tellsUnnamed && isUnnamed && !sent.onPhone && PendingRequest::onUnknownCreator)
                PendingRequest::onUnknownCreator(sent);
            found(answer);
        };
        matchCandidate(sent, rows.first(), {owner(), acceptOrTryNext}, failed);
    }

    static const QObject *owner() { return UserManager::sessionContext(); }
};

// For requests whose reply has no data. `find` returns whether the server has processed the request.
using SendChange = std::function<void(Callback<> done, Callback<Fault> failed)>;
using FindSentChange = std::function<void(const PendingRequest &sent, Callback<bool> found, Callback<Fault> failed)>;
SendOnce<bool> makeSendOnce(const FindSentChange &find);
void sendOnce(const PendingRequest &request, const SendChange &send, const FindSentChange &find, const Callback<> &done,
              const Callback<Fault> &failed);
// For requests that create a record. `alike` fetches similar records.
void createOnce(const PendingRequest &request, const SendChange &send, const FetchCandidates &alike,
                const Callback<> &done, const Callback<Fault> &failed);

// Registers how to find and resend requests whose subject begins with a prefix, such as "reservation ". With it, lost
// requests can be resolved after a restart.
struct RequestKind
{
    enum AccountType { NoAccount, Guest, Receivable }; // type of the account; the subject ends with its number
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
    const std::function<void(const PendingRequest &lost, const Callback<> &next, const Callback<Fault> &reportFault)>
        resolveEarlier;

private:
    static QList<const RequestKind *> &all();
};
