#pragma once

#include "base/callback.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "remote/service.h"
#include "remote/with_timeout.h"

#include <QTimer>

// Fetches the server records that are similar to the one that a request creates, such as all cards of the same guest.
// Each row must contain the record's id.
using FetchSimilarRecords =
    std::function<void(const PendingRequest &sent, const Callback<QVariantList> &found, const Callback<Fault> &failed)>;

// What SendOnce does when it is called, depending on the earlier request that is stored for the same subject. Only the
// first two values send the new request immediately.
enum class SendDecision {
    Send,                       // the earlier request doesn't matter any more, or there is none
    ArchiveEarlierAndSend,      // sends, but first saves a copy of the earlier request, because its reply got lost
    RejectDueToEarlierRequest,  // doesn't send: another request is in progress, or this one is already complete
    CheckEarlierRequestOutcome, // first finds out whether the server has the earlier request, to avoid a duplicate
    FindResult,                 // first searches for the result, because the earlier request may be this same one
};
// Chooses what SendOnce does. `hasClaim`: the caller has reserved the subject, so no other request for it is being
// sent. `canUpdate`: if the earlier request has created the record, this one can update it instead of creating another.
SendDecision decideSending(const PendingRequest &request, const std::optional<PendingRequest> &earlier, bool hasClaim,
                           bool canUpdate);

// Sends a request that the server must process only once, such as a check-in or a payment. If the reply gets lost, a
// payment is only sent again after these steps:
// 1. The program searches the server for the payment. If it is found, `done` is called as if the reply had arrived.
// 2. If not, the payment may still be in transit. `reportFault` receives a fault whose `retry` only searches again. For
//    two minutes after the connection was closed (PendingRequest::mayBeInTransit), no other request is sent for the
//    same subject.
// 3. After that, if the payment is still missing, PendingRequest::isSafeToResend is true for the fault, and the message
//    also offers to send the payment again. If the user accepts, the stored request is discarded, and this object is
//    called again. It then finds no earlier request, and sends. CardPayments doesn't ask the user, because the card was
//    already charged.
// If the user closes the message and enters the payment again, the search comes first, too: see decideSending().
//
// `Answer` is the type of the result, such as the id of the new record. Set `request` and `send`, and either
// `findResultOnServer` or `fetchSimilarRecords`. Then call the object to send the request.
template <class Answer>
class SendOnce
{
public:
    PendingRequest request;
    // Calls the server. May run again for another attempt.
    std::function<void(Callback<Answer> done, Callback<Fault> failed)> send;
    // Searches the server for the result of `sent`, which may be an earlier request than `request`. Must compare data
    // that no other request has, such as the timestamp. Otherwise, a colleague's payment of the same amount could be
    // mistaken for this one.
    std::function<void(const PendingRequest &sent, Callback<std::optional<Answer>> found, Callback<Fault> failed)>
        findResultOnServer = {};
    // Optional. Called if an earlier attempt has already created the record `existing`. Updates that record with the
    // changes that the user has made since.
    std::function<void(Answer existing, Callback<Answer> done, Callback<Fault> failed)> updateRecordOfEarlierAttempt =
        {};
    // Replaces `findResultOnServer` for requests that create a record. Called once before the request is sent, and
    // again to find the result. The result is a record that is only in the second list, and that `matchRowWithRequest`
    // accepts. If `findResultOnServer` is also set, that function finds the result.
    FetchSimilarRecords fetchSimilarRecords = {};
    // Checks whether `row` is the result of `sent`. If so, passes the result to `found`, otherwise an empty value. By
    // default, every new record is the result.
    std::function<void(const PendingRequest &sent, const QVariant &row, Callback<std::optional<Answer>> found,
                       Callback<Fault> failed)>
        matchRowWithRequest = acceptAnyNewRow;

    // Sends `request`, unless the server already has it. `done` receives the reply, or the result of an earlier
    // attempt.
    void operator()(const Callback<Answer> &done, const Callback<Fault> &reportFault) const
    {
        const auto retry = [=, *this] {
            // A phone payment is discarded if the guest hasn't paid. It can't be sent again, because each payment needs
            // a new code from the guest's phone.
            const bool isDiscardedPhonePayment = request.onPhone && !PendingRequest::find(request.subject);
            if (!isDiscardedPhonePayment)
                (*this)(done, reportFault);
        };
        const auto failed = PendingRequest::createFaultHandlerOfferingRecheck(reportFault, retry);
        const auto claim = request.claim();
        const auto passAndMarkDone = [=, *this](const Answer &answer) {
            // Calls `done` before markDone(), because `done` stores the tasks that follow. If the program ends between
            // the two calls, the request is still pending, and is checked again after the restart.
            done(answer);
            request.markDone();
        };
        const Callback<Answer> finish{owner(), releaseAfter(claim, passAndMarkDone)};
        const Callback<> sendAgain{owner(), bindToCallContext([=, *this] { (*this)(done, reportFault); })};
        const auto earlier = request.findEarlierForSameSubject();
        const bool hasClaim = claim != nullptr, canUpdate = updateRecordOfEarlierAttempt != nullptr;
        switch (decideSending(request, earlier, hasClaim, canUpdate)) {
        case SendDecision::Send:
            return sendWithoutChecking(finish, failed);
        case SendDecision::ArchiveEarlierAndSend:
            earlier->saveArchivedCopy();
            return sendWithoutChecking(finish, failed);
        case SendDecision::RejectDueToEarlierRequest:
            return failed(earlier->createPendingFault());
        case SendDecision::CheckEarlierRequestOutcome:
            return checkEarlierRequestOutcome(*earlier, sendAgain, reportFault); // adds its own retry to the faults
        case SendDecision::FindResult:
            return findEarlierAttemptResult(*earlier, finish, failed, sendAgain);
        }
    }

    // Finds out whether the server has processed the request `earlier`, whose reply got lost. `reportFault` receives a
    // fault with a message about the outcome. If the server doesn't have the request, the message lets the user send or
    // discard it. `next` runs as soon as the earlier request is settled. `isResent`: the user has just sent the earlier
    // request again.
    void checkEarlierRequestOutcome(const PendingRequest &earlier, const Callback<> &next,
                                    const Callback<Fault> &reportFault, bool isResent = false) const
    {
        // The user doesn't know the outcome yet. So the retry checks the earlier request again, even if it was found or
        // sent in the meantime.
        const auto retry = [=, *this] {
            const auto current = PendingRequest::find(earlier.subject);
            if (current && current->isAttemptOfSameRequest(earlier))
                checkEarlierRequestOutcome(*current, next, reportFault, isResent);
            else
                next();
        };
        const auto failed = PendingRequest::createFaultHandlerOfferingRecheck(reportFault, retry);
        const auto reportProcessed = [=, *this](const Answer &answer) {
            earlier.archiveSettlementPayment();
            earlier.markDone(); // the fault below tells the user that the server has it
            auto fault = isResent ? earlier.createRequestResentFault() : earlier.createAlreadyProcessedFault(request);
            if constexpr (std::is_same_v<Answer, Num>) // the id of the new record
                fault.requestState.createdRecordId = answer;
            failed(fault);
        };
        // If the keys are equal, the user has entered the same request again.
        const bool isEarlierRequest = earlier.key != request.key;
        const auto reportUnverified = [=](const Fault &fault) {
            failed(earlier.createOutcomeUnknownFault(fault, isEarlierRequest));
        };
        auto notFoundFault = earlier.createBlockedRequestFault(request);
        if (earlier.hasRepeatableCall()) {
            const auto resolveAfterResend = [=, *this] {
                constexpr bool isResentNow = true;
                checkEarlierRequestOutcome(earlier, next, reportFault, isResentNow);
            };
            // The user chooses whether the new request is also sent after the earlier one.
            notFoundFault.resendEarlierRequestAndRetry = createResendCallback(earlier, next, failed);
            notFoundFault.resendEarlierRequest = createResendCallback(earlier, {owner(), resolveAfterResend}, failed);
        }
        // If the server had processed the request, but its result has gone since, it was reversed or deleted. This is
        // no fault: the request is discarded, and `next` runs.
        const auto handleNotFound = earlier.isProcessed() ? createDiscardEarlierRequestHandler(earlier, next) : failed;
        findResultOnServerOrFail(earlier, {owner(), reportProcessed}, notFoundFault, handleNotFound,
                                 {owner(), reportUnverified});
    }

    // Call before the record `subject`, such as "stay 123", is changed without SendOnce. Calls `proceed` if no request
    // for this record is pending. Otherwise, that request is resolved first, see checkEarlierRequestOutcome().
    void ensureNoPendingRequest(const QString &subject, const Callback<> &proceed,
                                const Callback<Fault> &reportFault) const
    {
        const auto sent = PendingRequest::find(subject);
        if (!sent || sent->isDone)
            return proceed();
        const auto checkAgain = [=, *this] { ensureNoPendingRequest(subject, proceed, reportFault); };
        checkEarlierRequestOutcome(*sent, {owner(), checkAgain},
                                   PendingRequest::createFaultHandlerWithEarlierResend(reportFault));
    }

    // Sends a lost request again with the saved arguments. Call only if the server doesn't have it, and it can't arrive
    // any more.
    void resendWithoutChecking(const PendingRequest &lost, const Callback<> &done, const Callback<Fault> &failed) const
    {
        auto resender = *this; // differs only in `send`, which repeats the stored call
        resender.send = [=, *this](const Callback<Answer> &requestDone, const Callback<Fault> &requestFailed) {
            resendAndFindResult(lost, requestDone, requestFailed);
        };
        // May be null. The callers have checked with isStillPending() that nobody else has sent the request again.
        const auto claim = lost.claim();
        const auto finish = [=](const Answer &) {
            if (claim)
                claim->release();
            lost.archiveSettlementPayment();
            lost.markDone();
            done();
        };
        resender.storeAndSend(lost, {owner(), finish}, failed);
    }

    // What to do if the record that was found names no creator, so that a colleague may have created it.
    enum class MissingCreator { Accept, WarnUser };
    // Searches the server for the result of `sent`. If there is none, `found` receives an empty value.
    void findRequestResult(const PendingRequest &sent, const Callback<std::optional<Answer>> &found,
                           const Callback<Fault> &failed, MissingCreator missingCreator = MissingCreator::Accept) const
    {
        if (findResultOnServer)
            return findResultOnServer(sent, found, failed);
        const auto matchRows = [=, *this](const QVariantList &rows) {
            findMatchingRow(sent, sent.filterRowsCreatedSinceSending(rows), found, failed, missingCreator);
        };
        fetchSimilarRecords(sent, {owner(), matchRows}, failed);
    }

    // Asks the server whether it has processed the request.
    void fetchIsProcessed(const PendingRequest &lost, const Callback<bool> &answer, const Callback<Fault> &failed) const
    {
        findRequestResult(lost, {owner(), [answer](const std::optional<Answer> &found) { answer(found.has_value()); }},
                          failed);
    }

private:
    // The default of `matchRowWithRequest`: every new record is the result. Types other than `bool` and `Num` need a
    // function of their own.
    static void acceptAnyNewRow(const PendingRequest &, const QVariant &row,
                                const Callback<std::optional<Answer>> &found, const Callback<Fault> &)
    {
        if constexpr (std::is_same_v<Answer, bool>)
            found(true);
        else if constexpr (std::is_same_v<Answer, Num>)
            found(Num(value(row, "id").toDouble()));
        else
            found({}); // a result of another type can't be created here
    }

    // Returns a fault handler for an earlier request that was processed, but whose result is no longer on the server,
    // for example because it was reversed. Discards that request and continues.
    static Callback<Fault> createDiscardEarlierRequestHandler(const PendingRequest &earlier, const Callback<> &next)
    {
        const auto discardAndContinue = [=](const Fault &) {
            earlier.deleteFromStore();
            next();
        };
        return {owner(), discardAndContinue};
    }

    // Sends the request without checking earlier ones. If `fetchSimilarRecords` has to run first, checks whether the
    // user has sent the same request meanwhile, or whether another one for the subject is pending.
    void sendWithoutChecking(const Callback<Answer> &saved, const Callback<Fault> &failed) const
    {
        if (!fetchSimilarRecords)
            return storeAndSend(request, saved, failed);
        const auto storedBeforeQuery = PendingRequest::find(request.subject);
        const auto sendUnlessSentMeanwhile = [=, *this](const QVariantList &existingRows) {
            // This request isn't stored yet. If the query took long, the user may have entered the same again, perhaps
            // in another instance of the program.
            const auto stored = PendingRequest::find(request.subject);
            const bool isStoredSinceQuery =
                stored && !(storedBeforeQuery && stored->isAttemptOfSameRequest(*storedBeforeQuery));
            const bool isDuplicate = isStoredSinceQuery && stored->key == request.key;
            const bool isOtherPending = isStoredSinceQuery && !stored->isProcessed();
            if (isDuplicate || isOtherPending)
                return failed(stored->createPendingFault());
            storeAndSend(request.copyWithHighestRowId(existingRows), saved, failed);
        };
        fetchSimilarRecords(request, {owner(), bindToCallContext(sendUnlessSentMeanwhile)},
                            {owner(), [failed](const Fault &fault) { failed(PendingRequest::toNotSentFault(fault)); }});
    }

    // Searches the server for the result of an earlier attempt, and applies the user's later edits to it. If the result
    // was found before, but has been deleted on the server since, `sendAgain` runs.
    void findEarlierAttemptResult(const PendingRequest &earlier, const Callback<Answer> &saved,
                                  const Callback<Fault> &failed, const Callback<> &sendAgain) const
    {
        const auto finish = [=, *this](const Answer &found) {
            if (earlier.subject != request.subject) // an archived copy, which isn't needed any more
                earlier.deleteFromStore();
            if (updateRecordOfEarlierAttempt)
                updateRecordOfEarlierAttempt(found, saved, failed);
            else
                saved(found);
        };
        const auto reportUnverified = [=](const Fault &fault) { failed(earlier.createOutcomeUnknownFault(fault)); };
        // If the result was found before, but isn't found now, it was deleted. A form that updates its record doesn't
        // create it again.
        const bool canSendAgain = earlier.wasFoundOnServer() && !updateRecordOfEarlierAttempt;
        const auto handleNotFound = canSendAgain ? createDiscardEarlierRequestHandler(earlier, sendAgain) : failed;
        findResultOnServerOrFail(earlier, {owner(), finish}, earlier.createPendingFaultForEditedRetry(request),
                                 handleNotFound, {owner(), reportUnverified}, MissingCreator::WarnUser);
    }

    // Returns a callback that sends the earlier request again, unless that has happened meanwhile, and then continues.
    Callback<> createResendCallback(const PendingRequest &earlier, const Callback<> &next,
                                    const Callback<Fault> &failed) const
    {
        const auto resendAndContinue = [=, *this] {
            if (earlier.isStillPending())
                resendWithoutChecking(earlier, next, failed);
            else
                next();
        };
        return {owner(), resendAndContinue};
    }

    // Repeats the stored call. Its reply doesn't show reliably whether the server has accepted the request, so the
    // program then searches the server for the result.
    void resendAndFindResult(const PendingRequest &lost, const Callback<Answer> &done,
                             const Callback<Fault> &failed) const
    {
        const auto finish = [=](const std::optional<Answer> &found) {
            if (found)
                return done(*found);
            failed(PendingRequest::toNotReceivedFault(
                Fault::createLocalBusinessFault(lost.createPendingFault().faultString)));
        };
        const auto search = [=, *this](const QVariant &) { findRequestResult(lost, {owner(), finish}, failed); };
        const auto addDescription = [=](Fault fault) {
            fault.faultString.prepend(lost.text + ": ");
            failed(fault);
        };
        lost.resend({owner(), search}, {owner(), addDescription});
    }

    // A callback that waits for a result from the reply or from a search. Whichever is first takes the callback, so
    // that it is only called once.
    using WaitingCallback = std::shared_ptr<Callback<Answer>>;
    static Callback<Answer> takeCallback(const WaitingCallback &waiting) { return std::exchange(*waiting, {}); }

    // Stores the request and sends it. The order matters: a request that isn't stored would be forgotten if the program
    // ended now.
    void storeAndSend(PendingRequest sent, const Callback<Answer> &saved, const Callback<Fault> &failed) const
    {
        sent.saveBeforeSending();
        const auto waiting = std::make_shared<Callback<Answer>>(saved);
        const auto finish = [waiting](const Answer &answer) { takeCallback(waiting)(answer); };
        const auto searchOrFail = [=, *this](const Fault &fault) {
            const auto done = takeCallback(waiting);
            if (done) // no result was found meanwhile
                findResultAfterFault(sent, fault, done, failed);
        };
        const bool isInBackground = BackgroundCallScope::current() != nullptr;
        // For a phone payment, the search would also make the server post it.
        if (isInBackground && !sent.onPhone)
            pollWhileWaiting(sent, waiting);
        const RepeatableCallRecorder recorder;
        send({owner(), finish}, {owner(), searchOrFail});
        sent.saveCallForResend(recorder.calls);
    }

    // Call if the request has failed. Searches the server for the result, unless the fault shows that the request
    // wasn't processed.
    void findResultAfterFault(const PendingRequest &sent, const Fault &fault, const Callback<Answer> &found,
                              const Callback<Fault> &failed) const
    {
        if (PendingRequest::isCertainlyNotProcessed(fault)) {
            sent.deleteFromStore();
            return failed(fault);
        }
        sent.handleLostReply(fault);
        // If the server itself has reported the fault, the request has arrived and isn't in transit any more. But the
        // guest may still confirm a phone payment.
        const bool hasArrived = fault.kind == Fault::UnexpectedServerError && !sent.onPhone;
        const auto current = PendingRequest::find(sent.subject).value_or(sent);
        // Reports why the request has failed, not why the search has.
        const auto reportUnverified = [=](const Fault &) { failed(current.createOutcomeUnknownFault(fault)); };
        const auto notFoundFault =
            hasArrived ? PendingRequest::toNotReceivedFault(fault) : current.createPendingFault();
        findResultOnServerOrFail(current, found, notFoundFault, failed, {owner(), reportUnverified},
                                 MissingCreator::WarnUser);
    }

    // For requests in the background: searches the server for the result at regular intervals until the reply arrives.
    // Otherwise, a lost reply would never be noticed, because the user doesn't see the request.
    void pollWhileWaiting(const PendingRequest &sent, const WaitingCallback &waiting) const
    {
        QTimer::singleShot(connectionCheckDelay, owner(), [=, *this] {
            const bool hasResult = !*waiting;
            if (hasResult)
                return;
            const auto finishOrPoll = [=, *this](const std::optional<Answer> &found) {
                if (found)
                    takeCallback(waiting)(*found);
                else
                    pollWhileWaiting(sent, waiting);
            };
            const IgnoreFailuresScope backgroundCallScope;
            findRequestResult(sent, {owner(), finishOrPoll},
                              {owner(), [finishOrPoll](const Fault &) { finishOrPoll({}); }});
        });
    }

    // Searches the server for the result of `sent`, and passes it to `found`. If there is no result, `failed` receives
    // `notFoundFault`. If the search itself fails, `searchFailed` is called.
    void findResultOnServerOrFail(const PendingRequest &sent, const Callback<Answer> &found, const Fault &notFoundFault,
                                  const Callback<Fault> &failed, const Callback<Fault> &searchFailed,
                                  MissingCreator missingCreator = MissingCreator::Accept) const
    {
        const auto passResultOrFail = [=](const std::optional<Answer> &answer) {
            if (answer)
                return found(*answer);
            const bool mayStillArrive = PendingRequest::isPendingFault(notFoundFault);
            if (!mayStillArrive)
                sent.deleteFromStore(); // so that the same content can be sent again
            failed(notFoundFault);
        };
        findRequestResult(sent, {owner(), passResultOrFail}, searchFailed, missingCreator);
    }

    // Passes the first row that is the result of `sent` to `found`.
    void findMatchingRow(const PendingRequest &sent, const QVariantList &rows,
                         const Callback<std::optional<Answer>> &found, const Callback<Fault> &failed,
                         MissingCreator missingCreator) const
    {
        if (rows.isEmpty())
            return found({});
        const auto acceptOrTryNext = [=, *this](const std::optional<Answer> &answer) {
            // The answer may be the full record, which names the creator even if the row doesn't. A mere id
            // names none, and is accepted.
            const auto record = answer ? QVariant::fromValue(*answer) : QVariant();
            if (!answer || !sent.mayUserHaveCreatedRow(record))
                return findMatchingRow(sent, rows.mid(1), found, failed, missingCreator);
            const bool hasNoCreator = PendingRequest::creatorOfServerRecord(rows.first()).isEmpty() &&
                                      PendingRequest::creatorOfServerRecord(record).isEmpty();
            const bool needsWarning = missingCreator == MissingCreator::WarnUser && hasNoCreator && !sent.onPhone;
            if (needsWarning && PendingRequest::onFoundRowWithoutCreator)
                PendingRequest::onFoundRowWithoutCreator(sent);
            found(answer);
        };
        matchRowWithRequest(sent, rows.first(), {owner(), acceptOrTryNext}, failed);
    }

    // After a logout, no callback is called any more.
    static const QObject *owner() { return UserManager::sessionContext(); }
};

// Functions for requests whose reply has no data. `find` asks the server whether it has processed the request.
using SendChange = std::function<void(Callback<> done, Callback<Fault> failed)>;
using FindSentChange = std::function<void(const PendingRequest &sent, Callback<bool> found, Callback<Fault> failed)>;
SendOnce<bool> makeSendOnce(const FindSentChange &find);
void sendChangeOnce(const PendingRequest &request, const SendChange &send, const FindSentChange &find,
                    const Callback<> &done, const Callback<Fault> &failed);
// Sends a request that creates a record. For `fetchCandidates`, see SendOnce::fetchSimilarRecords.
void createRecordOnce(const PendingRequest &request, const SendChange &send, const FetchSimilarRecords &fetchCandidates,
                      const Callback<> &done, const Callback<Fault> &failed);

// Registers how to find and resend requests whose subject begins with a prefix, such as "reservation ". A lost request
// can then be checked and sent again after a restart, without the form that has sent it. Define a static object for
// each prefix.
struct LostRequestHandler
{
    // Type of the account that the request changes. The subject of the request ends with the account's number, so that
    // the user can be told whose account it is.
    enum AccountType { NoAccount, Guest, Receivable };
    template <class Answer>
    LostRequestHandler(const char *subject, AccountType type, const SendOnce<Answer> &once)
        : handledSubjectPrefix(QLatin1String(subject))
        , accountType(type)
        , fetchIsProcessed([once](const auto &...arguments) { once.fetchIsProcessed(arguments...); })
        , resend([once](const auto &...arguments) { once.resendWithoutChecking(arguments...); })
        , checkEarlierRequestOutcome(
              [once](const auto &...arguments) { once.checkEarlierRequestOutcome(arguments...); })
    {
        all() << this;
    }
    Q_DISABLE_COPY(LostRequestHandler)
    // Returns nullptr if no prefix matches the request's subject.
    static const LostRequestHandler *find(const PendingRequest &lost);

    const QLatin1String handledSubjectPrefix;
    const AccountType accountType;
    const std::function<void(const PendingRequest &lost, const Callback<bool> &answer, const Callback<Fault> &failed)>
        fetchIsProcessed;
    const std::function<void(const PendingRequest &lost, const Callback<> &done, const Callback<Fault> &failed)> resend;
    const std::function<void(const PendingRequest &lost, const Callback<> &next, const Callback<Fault> &reportFault)>
        checkEarlierRequestOutcome;

private:
    static QList<const LostRequestHandler *> &all();
};
