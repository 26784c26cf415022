#include "hotel/calls/send_once.h"

SendDecision decideSending(const PendingRequest &request, const std::optional<PendingRequest> &earlier, bool hasClaim,
                           bool canUpdate)
{
    if (!earlier)
        return SendDecision::Send;
    if (earlier->isAttemptOfSameRequest(request)) // the user tries again in the same form
        return earlier->isDone && canUpdate ? SendDecision::RejectDueToEarlierRequest : SendDecision::FindResult;
    if (earlier->isDone && canUpdate)
        return SendDecision::Send;
    // If the reply to the earlier request got lost, the user may have entered the same content again, without knowing
    // that the server already has it.
    const bool mayBeDuplicate = earlier->wasFoundOnServer() && earlier->key == request.key;
    if (earlier->isProcessed() && !mayBeDuplicate && !canUpdate)
        return earlier->wasFoundOnServer() ? SendDecision::ArchiveEarlierAndSend : SendDecision::Send;
    // If the caller couldn't reserve the subject, the earlier request is being sent or checked at this moment.
    if (!earlier->isDone && !hasClaim)
        return SendDecision::RejectDueToEarlierRequest;
    return canUpdate ? SendDecision::FindResult : SendDecision::CheckEarlierRequestOutcome;
}

static void sendRequestOnce(SendOnce<bool> once, const SendChange &send, const Callback<> &done,
                            const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    once.send = [=](const Callback<bool> &requestDone, const Callback<Fault> &requestFailed) {
        send({login, [requestDone] { requestDone(true); }}, requestFailed);
    };
    once({login, [done](bool) { done(); }}, once.request.createNotSentNoteFaultHandler(failed));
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
    auto once = makeSendOnce(find);
    once.request = request;
    sendRequestOnce(once, send, done, failed);
}

void createRecordOnce(const PendingRequest &request, const SendChange &send, const FetchSimilarRecords &fetchCandidates,
                      const Callback<> &done, const Callback<Fault> &failed)
{
    sendRequestOnce({.request = request, .fetchSimilarRecords = fetchCandidates}, send, done, failed);
}

QList<const LostRequestHandler *> &LostRequestHandler::all()
{
    static QList<const LostRequestHandler *> kinds;
    return kinds;
}

const LostRequestHandler *LostRequestHandler::find(const PendingRequest &lost)
{
    const auto kind = std::ranges::find_if(
        all(), [&](const LostRequestHandler *kind) { return lost.subject.startsWith(kind->handledSubjectPrefix); });
    return kind == all().end() ? nullptr : *kind;
}
