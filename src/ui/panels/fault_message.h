#pragma once

#include "remote/background.h"
#include "ui/panels/passing_note.h"
#include "ui/panels/the_alert.h"

struct Underway;

namespace MivoUtil {

// Tells the user why a call failed, in the place of the central notice, with the ways out that the fault brings along.
// Answers the message while it stands there.
TheAlert *showFaultMessage(const Fault &fault, QWidget *parent = nullptr, const TheAlert::Closed &closeHandler = {});
// Those ways, each under its name or the key of it.
QList<std::pair<QString, Reply<>>> waysOut(const Fault &fault);
// What can be done with something that got lost.
QList<std::pair<QString, Reply<>>> waysOf(const Underway &lost, const Reply<> &send, const Reply<> &drop);

} // namespace MivoUtil

// The same as the failure callback of a call: save(draft, {this, ...}, tellFault(this));
Reply<Fault> tellFault(const QObject *owner);
// For a change that failed. `look` reads again what may have changed, or was older than the hotel's no; where nobody
// knows, the user may want it once more.
void tellFault(Fault fault, const Reply<> &look);
// For what follows a change, by the key of its name: it is told that this failed, and the change stays.
Reply<Fault> tellAndGoOn(const char *what, const Reply<> &next);

// For what is asked while somebody types on: a message would take their keys.
Reply<Fault> mentionFault(const QObject *owner);

// Calls that are sent while one of these lives are look-ups that nobody waits for: keys that are typed meanwhile count,
// and what fails is told in passing.
//     const LookUp background(this);
struct LookUp : Background
{
    explicit LookUp(const QObject *owner)
        : Background(mentionFault(owner))
    {}
};
