#include "ui/panels/fault_message.h"

#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "remote/service.h"

QList<MivoUtil::RecoveryAction> MivoUtil::recoveryActions(const Fault &fault)
{
    if (!fault.retry)
        return {};
    const auto pendingRequests = PendingRequest::find(fault);
    const Callback<> discardAndRetry(UserManager::sessionContext(), [retry = fault.retry, pendingRequests] {
        for (const auto &request : pendingRequests)
            if (request.isStillPending()) // otherwise, it was processed or sent again since the fault
                request.deleteFromStore();
        retry();
    });
    if (!PendingRequest::isSafeToResend(fault))
        return {{"underway_look", fault.retry}};
    if (PendingRequest::isPhonePaymentFault(fault))
        return {{"underway_look", fault.retry}, {"underway_unpaid", discardAndRetry}};
    if (!PendingRequest::isFaultAboutEarlierRequest(fault))
        return {{"underway_look", fault.retry}, {"underway_send", discardAndRetry}};
    const auto lostRequest = pendingRequests.value(0);
    // The user has entered the same amount twice. They decide whether it is posted once or twice.
    if (PendingRequest::isDuplicateOfEarlierRequest(fault)) {
        QList<RecoveryAction> actions{{Language::text("underway_post", lostRequest.amount), discardAndRetry}};
        if (fault.resendEarlierRequestAndRetry)
            actions << RecoveryAction{Language::text("underway_post", "2 × " + lostRequest.amount),
                                      fault.resendEarlierRequestAndRetry};
        return actions;
    }
    if (!fault.resendEarlierRequestAndRetry)
        return {{"underway_drop", discardAndRetry}};
    return recoveryActionsForLostRequest(lostRequest, fault.resendEarlierRequestAndRetry, discardAndRetry);
}

QList<MivoUtil::RecoveryAction>
MivoUtil::recoveryActionsForLostRequest(const PendingRequest &lost, const Callback<> &send, const Callback<> &discard)
{
    if (lost.amount.isEmpty())
        return {{"underway_send_first", send}, {"underway_drop", discard}};
    return {{Language::text("underway_post", lost.amount), send},
            {lost.isCharge ? "underway_forget" : "underway_not_paid", discard}};
}

static QString textWithUnknownOutcome(const Fault &fault)
{
    if (PendingRequest::isPendingFault(fault))
        return fault.faultString;
    if (fault.isReplyLost()) // its text already says that the outcome is unknown
        return faultText(fault);
    const auto *outcomeKey = fault.kind == Fault::UnexpectedServerError ? "failure_in_doubt" : "action_in_doubt";
    return Language::text(outcomeKey) + u'\n' + faultText(fault);
}

TheAlert *MivoUtil::showFaultMessage(const Fault &fault, QWidget *parent, const TheAlert::AnswerCallback &closeHandler)
{
    // If the session has ended, the lock window already tells the user. A message box would take the keys that they are
    // typing there.
    if (fault.isUserInformed || (fault.kind == Fault::NoSession && !PendingRequest::isPendingFault(fault))) {
        closeHandler(TheAlert::OK);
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
        if (pressed == TheAlert::CANCEL)
            closeHandler(pressed);
        else if (pressed == TheAlert::NO)
            actions[1].run();
        else
            actions[0].run();
    };
    // The fault may be about an earlier request whose reply was lost. The user then decides whether that request is
    // sent again or discarded. The wrong decision can do harm, for example charge an amount twice. So Close is the
    // default button.
    const bool canDecisionDoHarm =
        PendingRequest::isFaultAboutEarlierRequest(fault) && PendingRequest::isSafeToResend(fault);
    static const QObject context; // never deleted, so that the answer is always handled
    return TheAlert::show(textWithUnknownOutcome(fault), Language::infoAlert(), buttons, parent,
                          {&context, handleAnswer},
                          {.defaultButtonFlag = canDecisionDoHarm ? TheAlert::CANCEL : TheAlert::YES,
                           .cancelLabel = Language::text("close_label"),
                           .yesLabel = Language::text(actions.first().caption),
                           .noLabel = Language::text(actions.last().caption)});
}

Callback<Fault> createFaultMessageCallback(const QObject *owner)
{
    return {owner, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); }};
}

void showFault(Fault fault, const Callback<> &reload)
{
    if (fault.isUserInformed)
        return reload();
    const bool isInDoubt = PendingRequest::isOutcomeUnknown(fault);
    if (isInDoubt || fault.kind == Fault::Business)
        reload();
    if (!isInDoubt) {
        constexpr bool showAlert = true;
        Q_EMIT Service::dispatcher()->remoteCallFailed(fault, showAlert);
        return;
    }
    if (!fault.retry)
        fault.retry = reload;
    MivoUtil::showFaultMessage(fault);
}

Callback<Fault> createFaultThenContinueCallback(const char *what, const Callback<> &next)
{
    return {UserManager::sessionContext(), [=](const Fault &fault) {
                if (fault.kind != Fault::NoSession)
                    TheAlert::show(Language::text("catalogue_rest_failed", Language::text(what), faultText(fault)));
                next();
            }};
}

Callback<Fault> createFaultToastCallback(const QObject *owner)
{
    return {owner, [](const Fault &fault) {
                if (fault.kind == Fault::NoSession)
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
