#include "ui/panels/fault_message.h"

#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "remote/service.h"

QList<MivoUtil::RecoveryAction> MivoUtil::recoveryActions(const Fault &fault)
{
    const bool canRetry = bool(fault.retry);
    if (!canRetry)
        return {};
    const auto pendingRequests = PendingRequest::find(fault);
    const Callback<> discardAndRetry(UserManager::sessionContext(), [retry = fault.retry, pendingRequests] {
        for (const auto &request : pendingRequests)
            if (request.isStillPending()) // otherwise, it was processed or sent again since the fault
                request.deleteFromStore();
        retry();
    });
    const RecoveryAction checkAgain{"underway_look", fault.retry};
    if (!PendingRequest::isSafeToResend(fault)) // the lost request may still reach the server
        return {checkAgain};
    if (PendingRequest::isPhonePaymentFault(fault)) { // the guest may still have paid on the phone
        const RecoveryAction confirmNothingWasPaid{"underway_unpaid", discardAndRetry};
        return {checkAgain, confirmNothingWasPaid};
    }
    if (!PendingRequest::isFaultAboutEarlierRequest(fault)) {
        const RecoveryAction sendAgain{"underway_send", discardAndRetry};
        return {checkAgain, sendAgain};
    }
    // The request that has failed had to wait for an earlier one, which was lost.
    const auto lostRequest = pendingRequests.value(0);
    const bool canResendEarlierRequest = bool(fault.resendEarlierRequestAndRetry);
    // The user has entered the same amount twice. They decide whether it is posted once or twice.
    if (PendingRequest::isDuplicateOfEarlierRequest(fault)) {
        // Discards the earlier request, and sends only this one.
        const RecoveryAction postOnce{Language::text("underway_post", lostRequest.amount), discardAndRetry};
        const RecoveryAction postTwice{Language::text("underway_post", "2 × " + lostRequest.amount),
                                       fault.resendEarlierRequestAndRetry};
        if (!canResendEarlierRequest)
            return {postOnce};
        return {postOnce, postTwice};
    }
    if (!canResendEarlierRequest) {
        const RecoveryAction skipEarlierRequest{"underway_drop", discardAndRetry};
        return {skipEarlierRequest};
    }
    return recoveryActionsForLostRequest(lostRequest, fault.resendEarlierRequestAndRetry, discardAndRetry);
}

QList<MivoUtil::RecoveryAction>
MivoUtil::recoveryActionsForLostRequest(const PendingRequest &lost, const Callback<> &send, const Callback<> &discard)
{
    if (lost.amount.isEmpty()) {
        const RecoveryAction doItNow{"underway_send_first", send}, skipIt{"underway_drop", discard};
        return {doItNow, skipIt};
    }
    const RecoveryAction postAmount{Language::text("underway_post", lost.amount), send};
    const RecoveryAction dontPostCharge{"underway_forget", discard}, confirmNotPaid{"underway_not_paid", discard};
    return {postAmount, lost.isCharge ? dontPostCharge : confirmNotPaid};
}

static QString textWithUnknownOutcome(const Fault &fault)
{
    if (PendingRequest::isPendingFault(fault))
        return fault.faultString;
    if (fault.isReplyLost()) // its text already says that the outcome is unknown
        return faultText(fault);
    // Both texts say that the request may still have been processed.
    const bool hasServerReplied = fault.kind == Fault::UnexpectedServerError;
    const auto *outcomeKey = hasServerReplied ? "failure_in_doubt" : "action_in_doubt";
    return Language::text(outcomeKey) + u'\n' + faultText(fault);
}

TheAlert *MivoUtil::showFaultMessage(const Fault &fault, QWidget *parent, const TheAlert::AnswerCallback &closeHandler)
{
    // If the session has ended, the lock window already tells the user. A message box would take the keys that they are
    // typing there.
    const bool isShownByLockWindow = fault.kind == Fault::NoSession && !PendingRequest::isPendingFault(fault);
    if (fault.isUserInformed || isShownByLockWindow) {
        closeHandler(TheAlert::OK); // as if the user had read the message
        return nullptr;
    }
    const auto actions = recoveryActions(fault);
    if (actions.isEmpty())
        return TheAlert::show(faultText(fault), Language::infoAlert(), TheAlert::OK, parent, closeHandler);
    // The button Yes runs the first action, and No the second one, if there is one.
    TheAlert::Buttons buttons = TheAlert::YES | TheAlert::CANCEL;
    if (actions.size() > 1)
        buttons |= TheAlert::NO;
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::CANCEL) // closed without a recovery action
            closeHandler(pressed);
        else if (pressed == TheAlert::NO)
            actions[1].run();
        else
            actions[0].run();
    };
    // The fault may be about an earlier request whose reply was lost. The user then decides whether that request is
    // sent again or discarded. The wrong decision can do harm, for example charge an amount twice. So Close is the
    // default button.
    const bool canDecisionDoHarm = PendingRequest::isFaultAboutEarlierRequest(fault) &&
                                   PendingRequest::isSafeToResend(fault); // otherwise, the user can only check again
    static const QObject context; // never deleted, so that the answer is always handled
    return TheAlert::show(textWithUnknownOutcome(fault), Language::infoAlert(), buttons, parent,
                          {&context, handleAnswer},
                          {.defaultButtonFlag = canDecisionDoHarm ? TheAlert::CANCEL : TheAlert::YES,
                           .cancelLabel = Language::text("close_label"),
                           // A caption is a text key or a finished text, which text() returns unchanged.
                           .yesLabel = Language::text(actions.first().caption),
                           .noLabel = Language::text(actions.last().caption)});
}

Callback<Fault> createFaultMessageCallback(const QObject *owner)
{
    return {owner, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); }};
}

bool needsReloadAfterFault(const Fault &fault)
{
    const bool isRejected = fault.kind == Fault::Business;
    return fault.isUserInformed || isRejected || PendingRequest::isOutcomeUnknown(fault);
}

void showFaultOfChange(Fault fault, const Callback<> &reload)
{
    if (needsReloadAfterFault(fault))
        reload();
    if (fault.isUserInformed)
        return;
    const bool isInDoubt = PendingRequest::isOutcomeUnknown(fault);
    if (!isInDoubt) {
        constexpr bool showAlert = true;
        Q_EMIT Service::dispatcher()->remoteCallFailed(fault, showAlert); // shows the program's usual error window
        return;
    }
    if (!fault.retry)
        fault.retry = reload; // the message has a button for this: "Check again"
    MivoUtil::showFaultMessage(fault);
}

Callback<Fault> createFaultThenContinueCallback(const char *callNameKey, const Callback<> &next)
{
    return {UserManager::sessionContext(), [=](const Fault &fault) {
                if (fault.kind != Fault::NoSession) // otherwise, the lock window already tells the user
                    TheAlert::show(
                        Language::text("catalogue_rest_failed", Language::text(callNameKey), faultText(fault)));
                next();
            }};
}

Callback<Fault> createFaultToastCallback(const QObject *owner)
{
    return {owner, [](const Fault &fault) {
                if (fault.kind == Fault::NoSession) // the lock window already tells the user
                    return;
                auto text = fault.faultString.isEmpty() ? faultText(fault) : fault.faultString;
                // For connection errors, shows a text that mentions a background task. With the usual text, such as
                // "try again", the user might think that their current action has failed, such as a payment.
                const bool isConnectionFault = !connectionFaultText(fault.faultCode).isEmpty();
                if (isConnectionFault)
                    text = Language::text("fault_in_background");
                showToast(text, ToastKind::Error);
            }};
}
