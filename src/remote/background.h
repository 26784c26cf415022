#pragma once

#include "base/reply.h"
#include "remote/fault.h"

// Calls that are sent while one of these lives run in the background, such as look-ups while somebody types: without
// the input mask, and a failure that the caller doesn't handle goes here instead of into a notice.
class Background
{
public:
    explicit Background(Reply<Fault> failure);
    // The failure is a signal: const Background quiet(this, &Pricing::failed);
    template <class Owner>
    Background(Owner *owner, void (Owner::*failed)(const Fault &fault))
        : Background(Reply<Fault>(owner, [=](const Fault &fault) { (owner->*failed)(fault); }))
    {}
    ~Background();
    Q_DISABLE_COPY(Background)

    static const Background *current();
    const Reply<Fault> failure;

private:
    const Background *const outer;
};

// The same for calls whose failure nobody needs to hear of.
struct Unheard : Background
{
    Unheard();
};

// What is sent while one of these lives belongs to an action, and so does all that follows from its answers. A change
// among it that fails, and whose caller doesn't handle that, fails to the action:
//     const OnBehalf action(done.failed());
class OnBehalf
{
public:
    explicit OnBehalf(Reply<Fault> failed);
    ~OnBehalf();
    Q_DISABLE_COPY(OnBehalf)
    // For what goes on after a question.
    static Reply<Fault> current();

private:
    const Reply<Fault> outer;
};
