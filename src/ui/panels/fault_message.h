#pragma once

#include "remote/call_context.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

struct PendingRequest;

namespace MivoUtil {

// Tells the user why a call failed, in the place of the central notice, with the ways out that the fault brings along.
// Answers the message while it stands there.
TheAlert *showFaultMessage(const Fault &fault, QWidget *parent = nullptr, const TheAlert::Closed &closeHandler = {});
// Those ways, each under its name or the key of it.
QList<std::pair<QString, Callback<>>> recoveryActions(const Fault &fault);
// What can be done with something that got lost.
QList<std::pair<QString, Callback<>>> lostRequestActions(const PendingRequest &lost, const Callback<> &send,
                                                         const Callback<> &drop);

} // namespace MivoUtil

// The same as the failure callback of a call: save(draft, {this, ...}, tellFault(this));
Callback<Fault> showFault(const QObject *owner);
// For a change that failed. `look` reads again what may have changed, or was older than the hotel's no; where nobody
// knows, the user may want it once more.
void showFault(Fault fault, const Callback<> &look);
// For what follows a change, by the key of its name: it is told that this failed, and the change stays.
Callback<Fault> showFaultAndContinue(const char *what, const Callback<> &next);

// For what is asked while somebody types on: a message would take their keys.
Callback<Fault> showFaultToast(const QObject *owner);

// Calls that are sent while one of these lives are look-ups that nobody waits for: keys that are typed meanwhile count,
// and what fails is told in passing.
//     const LookUp background(this);
struct LookupScope : BackgroundScope
{
    explicit LookupScope(const QObject *owner)
        : BackgroundScope(showFaultToast(owner))
    {}
};
