#include "ui/panels/fault_message.h"

#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "remote/service.h"

QList<std::pair<QString, Callback<>>> MivoUtil::recoveryActions(const Fault &fault)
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
    if (PendingRequest::isDuplicateOfEarlierRequest(fault)) {
        QList<std::pair<QString, Callback<>>> actions{
            {Language::text("underway_post", lostRequest.amount), discardAndRetry}};
        if (fault.resendEarlierRequestAndRetry)
            actions << std::pair(Language::text("underway_post", "2 × " + lostRequest.amount),
                                 fault.resendEarlierRequestAndRetry);
        return actions;
    }
    if (!fault.resendEarlierRequestAndRetry)
        return {{"underway_drop", discardAndRetry}};
    return recoveryActionsForLostRequest(lostRequest, fault.resendEarlierRequestAndRetry, discardAndRetry);
}

QList<std::pair<QString, Callback<>>>
MivoUtil::recoveryActionsForLostRequest(const PendingRequest &lost, const Callback<> &send, const Callback<> &discard)
{
    if (lost.amount.isEmpty())
        return {{"underway_send_first", send}, {"underway_drop", discard}};
    return {{Language::text("underway_post", lost.amount), send},
            {lost.isCharge ? "underway_forget" : "underway_not_paid", discard}};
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
    auto text = faultText(fault);
    if (PendingRequest::isPendingFault(fault))
        text = fault.faultString;
    else if (!fault.isReplyLost()) // the text of a lost reply already says that the outcome is unknown
        text.prepend(
            Language::text(fault.kind == Fault::UnexpectedServerError ? "failure_in_doubt" : "action_in_doubt") +
            u'\n');
    static const QObject context;
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::CANCEL)
            closeHandler(pressed);
        else
            actions[pressed == TheAlert::NO ? 1 : 0].second();
    };
    return TheAlert::show(
        text, Language::infoAlert(),
        TheAlert::YES | TheAlert::CANCEL | (actions.size() > 1 ? TheAlert::Buttons(TheAlert::NO) : TheAlert::Buttons()),
        parent, {&context, handleAnswer},
        // The fault may be about an earlier request whose reply was lost. The user then decides whether that request is
        // sent again or discarded. The wrong decision can do harm, for example charge an amount twice. So Close is the
        // default button.
        {.defaultButtonFlag = PendingRequest::isFaultAboutEarlierRequest(fault) && PendingRequest::isSafeToResend(fault)
                                  ? TheAlert::CANCEL
                                  : TheAlert::YES,
         .cancelLabel = Language::text("close_label"),
         .yesLabel = Language::text(actions[0].first),
         .noLabel = Language::text(actions.last().first)});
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
                // For connection errors, shows a text that mentions a background task. With the usual text, such as
                // "try again", the user might think that their current action has failed, such as a payment.
                const bool isConnectionFault = !connectionFaultText(fault.faultCode).isEmpty();
                showToast(isConnectionFault             ? Language::text("fault_in_background")
                          : fault.faultString.isEmpty() ? faultText(fault)
                                                        : fault.faultString,
                          ToastKind::Error);
            }};
}
