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

// What SendOnce does with a request, depending on the last one for the same subject.
enum class SendDecision {
    Send,
    ArchiveEarlierAndSend, // the server has the earlier request, but the user doesn't know that yet
    ReportEarlier,         // the earlier request is being sent at this moment, or has already completed this one
    ResolveEarlier,        // the earlier request may be lost, or this one may be a duplicate of it
    FindResult,            // an earlier attempt may have reached the server
};
// `hasClaim`: this request holds the claim of its subject, so no other one is being sent. `canUpdate`: the record that
// an earlier request has created can be updated with the values of this one.
SendDecision decideSending(const PendingRequest &request, const std::optional<PendingRequest> &earlier, bool hasClaim,
                           bool canUpdate);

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
        const auto retry = [=, *this] {
            // A phone payment that wasn't paid can't be repeated like this, because it needs a new code from the
            // guest's phone.
            if (!request.onPhone || PendingRequest::find(request.subject))
                (*this)(done, reportFault);
        };
        const auto failed = PendingRequest::withRetry(reportFault, retry);
        const auto claim = request.claim();
        const Callback<Answer> saved{owner(), [=, *this](const Answer &answer) {
                                         Q_UNUSED(claim)
                                         done(answer); // comes first, because it stores the tasks that follow
                                         request.markDone();
                                     }};
        const Callback<> sendAgain{owner(), inCallContext([=, *this] { (*this)(done, reportFault); })};
        const auto earlier = request.findEarlier();
        switch (decideSending(request, earlier, bool(claim), bool(updateExisting))) {
        case SendDecision::Send:
            return sendNow(saved, failed);
        case SendDecision::ArchiveEarlierAndSend:
            earlier->archive();
            return sendNow(saved, failed);
        case SendDecision::ReportEarlier:
            return failed(earlier->fault());
        case SendDecision::ResolveEarlier:
            return resolveEarlier(*earlier, sendAgain, reportFault);
        case SendDecision::FindResult:
            return findResult(*earlier, saved, failed, sendAgain);
        }
    }

    // Finds out whether the server has processed an earlier request for the same subject whose reply got lost. If it
    // hasn't, the user decides whether that request is sent first or discarded.
    void resolveEarlier(const PendingRequest &earlier, const Callback<> &next, const Callback<Fault> &reportFault,
                        bool isResent = false) const
    {
        // A retry first tells the user about the earlier request, even if that was found or sent in the meantime.
        const auto retry = [=, *this] {
            const auto current = PendingRequest::find(earlier.subject);
            current && current->isSameRequest(earlier) ? resolveEarlier(*current, next, reportFault, isResent) : next();
        };
        const auto failed = PendingRequest::withRetry(reportFault, retry);
        const auto reportProcessed = [=, *this](const Answer &answer) {
            earlier.archiveForSettledLines();
            earlier.markDone(); // the fault below informs the user
            auto fault = isResent ? earlier.resentFault() : earlier.alreadySentFault(request);
            if constexpr (std::is_same_v<Answer, Num>)
                fault.extendedData["arrived"] = answer.toDouble();
            failed(fault);
        };
        const auto reportUnverified = [=, isAnother = earlier.key != request.key](const Fault &fault) {
            failed(earlier.unverifiedFault(fault, isAnother));
        };
        auto missing = earlier.faultForNextRequest(request);
        if (earlier.canResend()) {
            const auto resolveAgain = [=, *this] { resolveEarlier(earlier, next, reportFault, true); };
            missing.resendEarlierAndRetry = resendFirst(earlier, next, failed);
            missing.resendEarlier = resendFirst(earlier, {owner(), resolveAgain}, failed);
        }
        findOrFail(earlier, {owner(), reportProcessed}, missing,
                   earlier.isProcessed() ? discardAndContinue(earlier, next) : failed, {owner(), reportUnverified});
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

    // Sends a lost request again with the arguments that were saved.
    void resend(const PendingRequest &lost, const Callback<> &done, const Callback<Fault> &failed) const
    {
        auto once = *this;
        once.send = [=, *this](const Callback<Answer> &found, const Callback<Fault> &notFound) {
            repeatCall(lost, found, notFound);
        };
        const auto claim = lost.claim();
        const auto finish = [=](const Answer &) {
            if (claim)
                claim->release();
            lost.archiveForSettledLines();
            lost.markDone();
            done();
        };
        once.recordAndSend(lost, {owner(), finish}, failed);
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

    // Searches the server for the result of an earlier attempt, and applies the user's later edits to it.
    void findResult(const PendingRequest &earlier, const Callback<Answer> &saved, const Callback<Fault> &failed,
                    const Callback<> &sendAgain) const
    {
        const auto finish = [=, *this](const Answer &found) {
            if (earlier.subject != request.subject) // it was archived
                earlier.discard();
            updateExisting ? updateExisting(found, saved, failed) : saved(found);
        };
        const auto reportUnverified = [=](const Fault &fault) { failed(earlier.unverifiedFault(fault)); };
        const bool wasFound = earlier.isFoundOnServer() && !updateExisting;
        findOrFail(earlier, {owner(), finish}, earlier.faultForNewerCopy(request),
                   wasFound ? discardAndContinue(earlier, sendAgain) : failed, {owner(), reportUnverified}, true);
    }

    // Returns a callback that sends the earlier request again, unless that has happened meanwhile, and then continues.
    Callback<> resendFirst(const PendingRequest &earlier, const Callback<> &next, const Callback<Fault> &failed) const
    {
        return {owner(), [=, *this] { earlier.isStillPending() ? resend(earlier, next, failed) : next(); }};
    }

    // Repeats the stored call. Its reply doesn't show reliably whether the server has accepted the request, so the
    // result is then searched on the server.
    void repeatCall(const PendingRequest &lost, const Callback<Answer> &found, const Callback<Fault> &failed) const
    {
        const auto finish = [=](const std::optional<Answer> &answer) {
            answer ? found(*answer)
                   : failed(PendingRequest::markNotReceived(Fault::businessFault(lost.fault().faultString)));
        };
        const auto search = [=, *this](const QVariant &) { findSent(lost, {owner(), finish}, failed); };
        const auto nameRequest = [=](Fault fault) {
            fault.faultString.prepend(lost.text + ": ");
            failed(fault);
        };
        lost.resend({owner(), search}, {owner(), nameRequest});
    }

    void recordAndSend(PendingRequest sent, const Callback<Answer> &saved, const Callback<Fault> &failed) const
    {
        sent.saveAsSent();
        const auto waiting = std::make_shared<Callback<Answer>>(saved); // gets the reply or the search result
        const auto finish = [waiting](const Answer &answer) { std::exchange(*waiting, Callback<Answer>())(answer); };
        const auto searchOrFail = [=, *this](const Fault &fault) {
            if (const auto found = std::exchange(*waiting, Callback<Answer>()))
                findAfterFault(sent, fault, found, failed);
        };
        if (BackgroundScope::current() && !sent.onPhone)
            pollWhileWaiting(sent, waiting);
        const CallRecorder recorder;
        send({owner(), finish}, {owner(), searchOrFail});
        sent.saveCall(recorder.calls);
    }

    // Searches the server for the result, unless the fault shows that the request wasn't processed.
    void findAfterFault(const PendingRequest &sent, const Fault &fault, const Callback<Answer> &found,
                        const Callback<Fault> &failed) const
    {
        if (PendingRequest::isNotProcessed(fault)) {
            sent.discard();
            return failed(fault);
        }
        sent.markUnanswered(fault);
        // If the server itself has reported the fault, the request has arrived and isn't in transit any more.
        const bool hasEnded = fault.kind == Fault::Server && !sent.onPhone;
        const auto current = PendingRequest::find(sent.subject).value_or(sent);
        const auto reportUnverified = [=](const Fault &) { failed(current.unverifiedFault(fault)); };
        findOrFail(current, found, hasEnded ? PendingRequest::markNotReceived(fault) : current.fault(), failed,
                   {owner(), reportUnverified}, true);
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
