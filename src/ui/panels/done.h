#pragma once

#include "ui/panels/fault_message.h"

template <class F>
struct AfterwardsDone;

// Tells an action, a dialog or a tile how something ended that was begun for it; passes for both callbacks of any
// remote method:
//     AccountFacadeService::writeOff(id, done);
// A change that is sent for it, or follows from an answer to it, needs no callback for its failure. The user is told of
// that, and the fault brings what can be done then: looking again, or sending once more.
class Done
{
public:
    // The second function gets each fault, mostly for tellFault().
    Done(QObject *owner, std::function<void()> end, std::function<void(const Fault &)> fail = {})
        : held(owner)
        , end(std::move(end))
        , fail(std::move(fail))
    {}
    template <class... A>
    operator Reply<A...>() const
    {
        return {held, [end = end](const A &...) { end(); }};
    }
    const QObject *owner() const { return held; }
    void operator()() const { Reply<> (*this)(); }
    // Does something else with the answer first:
    //     FMasterFacadeService::cancelCheckIn({}, id, false, done.after([this](const FMasterDto &now) { show(now); }));
    template <class F>
    auto after(F first) const
    {
        return AfterwardsDone<F>{*this, std::move(first)};
    }
    Reply<Fault> failed() const { return {held, fail}; }
    operator Reply<Fault>() const { return failed(); }

private:
    template <class F>
    friend struct AfterwardsDone;
    QPointer<QObject> held;
    std::function<void()> end;
    std::function<void(const Fault &)> fail;
};

// What after() makes.
template <class F>
struct AfterwardsDone
{
    Done done;
    F first;
    template <class... A>
    operator Reply<A...>() const
    {
        return {done, [done = done, first = first](const A &...answer) {
                    if constexpr (std::is_invocable_v<const F &, const A &...>)
                        first(answer...);
                    else
                        first();
                    done();
                }};
    }
    Reply<Fault> failed() const { return done.failed(); }
};
