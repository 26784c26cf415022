#include "hotel/calls/send_once.h"

SendDecision decideSending(const PendingRequest &request, const std::optional<PendingRequest> &earlier, bool hasClaim,
                           bool canUpdate)
{
    if (!earlier)
        return SendDecision::Send; // even without the claim, because no request for this subject is stored
    const bool isRetryInSameForm = earlier->isAttemptOfSameRequest(request);
    if (earlier->isDone && canUpdate) // a form creates its record only once
        return isRetryInSameForm ? SendDecision::RejectDueToEarlierRequest : SendDecision::Send;
    if (isRetryInSameForm)
        return SendDecision::FindResult;
    // If the caller couldn't reserve the subject, the earlier request is being sent or checked at this moment.
    const bool isEarlierInProgress = !earlier->isDone && !hasClaim;
    if (canUpdate) // if the earlier request has created the record, this one updates it
        return isEarlierInProgress ? SendDecision::RejectDueToEarlierRequest : SendDecision::FindResult;
    // If the reply to the earlier request got lost, the user may have entered the same content again, without knowing
    // that the server already has it.
    const bool mayBeDuplicate = earlier->wasFoundOnServer() && earlier->key == request.key;
    const bool isIndependentOfEarlier = earlier->isProcessed() && !mayBeDuplicate;
    if (isIndependentOfEarlier)
        return earlier->wasFoundOnServer() ? SendDecision::ArchiveEarlierAndSend : SendDecision::Send;
    return isEarlierInProgress ? SendDecision::RejectDueToEarlierRequest : SendDecision::CheckEarlierRequestOutcome;
}

// Sends a request whose reply has no data. SendOnce needs a result, so `true` stands for "processed".
static void sendRequestOnce(SendOnce<bool> sendOnce, const SendChange &send, const Callback<> &done,
                            const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    sendOnce.send = [=](const Callback<bool> &requestDone, const Callback<Fault> &requestFailed) {
        send({login, [requestDone] { requestDone(true); }}, requestFailed);
    };
    sendOnce({login, [done](bool) { done(); }}, sendOnce.request.addNotSentNoteToFaults(failed));
}

SendOnce<bool> makeSendOnce(const FindSentChange &find)
{
    return {.findResultOnServer = [=](const PendingRequest &sent, const Callback<std::optional<bool>> &found,
                                      const Callback<Fault> &failed) {
        const auto reportResult = [found](bool isProcessed) {
            found(isProcessed ? std::optional(true) : std::nullopt);
        };
        find(sent, {UserManager::sessionContext(), reportResult}, failed);
    }};
}

void sendChangeOnce(const PendingRequest &request, const SendChange &send, const FindSentChange &find,
                    const Callback<> &done, const Callback<Fault> &failed)
{
    auto sendOnce = makeSendOnce(find);
    sendOnce.request = request;
    sendRequestOnce(sendOnce, send, done, failed);
}

void createRecordOnce(const PendingRequest &request, const SendChange &send, const FetchSimilarRecords &fetchCandidates,
                      const Callback<> &done, const Callback<Fault> &failed)
{
    sendRequestOnce({.request = request, .fetchSimilarRecords = fetchCandidates}, send, done, failed);
}

QList<const LostRequestHandler *> &LostRequestHandler::all()
{
    static QList<const LostRequestHandler *> handlers;
    return handlers;
}

const LostRequestHandler *LostRequestHandler::find(const PendingRequest &lost)
{
    for (const auto *handler : std::as_const(all()))
        if (lost.subject.startsWith(handler->handledSubjectPrefix))
            return handler;
    return nullptr;
}
