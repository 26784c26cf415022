#pragma once

#include "remote/call_context.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

struct PendingRequest;

namespace MivoUtil {

// Shows a message box with the reason why a call has failed, and a button for each recovery action. Calls
// `closeHandler` when the user closes the box without such an action. Returns null if the user has already been told of
// this fault.
TheAlert *showFaultMessage(const Fault &fault, QWidget *parent = nullptr,
                           const TheAlert::AnswerCallback &closeHandler = {});
struct RecoveryAction
{
    QString caption; // a text or its language key
    Callback<> run;
};
// Returns what the user can do after the fault, for example send the request again.
QList<RecoveryAction> recoveryActions(const Fault &fault);
// Returns the two actions for a request that may or may not have reached the server: to `send` it again, or to
// `discard` it.
QList<RecoveryAction> recoveryActionsForLostRequest(const PendingRequest &lost, const Callback<> &send,
                                                    const Callback<> &discard);

} // namespace MivoUtil

// Returns a failure callback that shows the fault: save(draft, {this, ...}, createFaultMessageCallback(this));
Callback<Fault> createFaultMessageCallback(const QObject *owner);
// Whether the shown data may be outdated after a failed change: the server may have made the change, or has rejected it
// because of a colleague's change, or the user has kept a colleague's values.
bool needsReloadAfterFault(const Fault &fault);
// Like showFaultMessage(), but for a failed change of data. Calls `reload` if needsReloadAfterFault(). If it is unknown
// whether the server has made the change, the user can send it again.
void showFaultOfChange(Fault fault, const Callback<> &reload);
// Returns a failure callback for a call that follows a successful change. It tells the user that only this call has
// failed, and then calls `next`. `callNameKey` is the language key of the text that names the call.
Callback<Fault> createFaultThenContinueCallback(const char *callNameKey, const Callback<> &next);

// Returns a failure callback that shows the fault in a toast. For calls that are sent while the user is typing, because
// a message box would receive the next keys.
Callback<Fault> createFaultToastCallback(const QObject *owner);

// For look-ups that the user doesn't wait for. While a call that was made in this scope is pending, keys aren't queued.
// If it fails, a toast is shown.
//     const LookupScope background(this);
struct LookupScope : BackgroundCallScope
{
    explicit LookupScope(const QObject *owner)
        : BackgroundCallScope(createFaultToastCallback(owner))
    {}
};
