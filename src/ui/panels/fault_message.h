#pragma once

#include "remote/background.h"
#include "ui/panels/passing_note.h"
#include "ui/panels/the_alert.h"

namespace MivoUtil {

// Tells the user why a call failed, in the place of the central notice.
inline void showFaultMessage(const Fault &fault, QWidget *parent = nullptr, const TheAlert::Closed &closeHandler = {})
{
    // The lock window says it already, and wants the next keys.
    if (fault.kind == Fault::Refused)
        return closeHandler ? closeHandler(TheAlert::OK) : void();
    TheAlert::show(faultText(fault), Language::infoAlert(), TheAlert::OK, parent, closeHandler);
}

} // namespace MivoUtil

// The same as the failure callback of a call: save(draft, {this, ...}, tellFault(this));
inline Reply<Fault> tellFault(const QObject *owner)
{
    return {owner, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); }};
}

// For a change that failed. Where nobody knows whether the hotel did it all the same, `look` reads what may have
// changed, now and as often as the user wants. Answers whether that is so.
bool tellDoubt(const Fault &fault, const Reply<> &look);
// Who hears that a change was done while one of these lives hears only that it may have been.
class Doubt
{
public:
    Doubt();
    ~Doubt();
    Q_DISABLE_COPY(Doubt)
    static bool isThere();
};
// Whoever sends the same once more after that says so first.
void askAgain(const Reply<> &again);

// For what is asked while somebody types on: a message would take their keys.
inline Reply<Fault> mentionFault(const QObject *owner)
{
    return {owner, [](const Fault &fault) {
                if (fault.kind != Fault::Refused)
                    sayInPassing(fault.faultString.isEmpty() ? faultText(fault) : fault.faultString, Passing::Fault);
            }};
}

// Calls that are sent while one of these lives are look-ups that nobody waits for: keys that are typed meanwhile count,
// and what fails is told in passing.
//     const LookUp background(this);
struct LookUp : Background
{
    explicit LookUp(const QObject *owner)
        : Background(mentionFault(owner))
    {}
};
