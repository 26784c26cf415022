#pragma once

#include "ui/panels/fault_message.h"

template <class F>
struct ChainedCompletion;

// Tells an action, a dialog or a tile how something ended that was begun for it; passes for both callbacks of any
// remote method:
//     AccountFacadeService::writeOff(id, done);
// A change that is sent for it, or follows from an answer to it, needs no callback for its failure. The user is told of
// that, and the fault brings what can be done then: looking again, or sending once more.
class CompletionHandler
{
public:
    // The second function gets each fault, mostly for tellFault().
    CompletionHandler(QObject *owner, std::function<void()> end, std::function<void(const Fault &)> fail = {})
        : context(owner)
        , onSuccess(std::move(end))
        , onFailure(std::move(fail))
    {}
    template <class... A>
    operator Callback<A...>() const
    {
        return {context, [end = onSuccess](const A &...) { end(); }};
    }
    const QObject *owner() const { return context; }
    void operator()() const { Callback<> (*this)(); }
    // Does something else with the answer first:
    //     FMasterFacadeService::cancelCheckIn({}, id, false, done.after([this](const FMasterDto &now) { show(now); }));
    template <class F>
    auto after(F first) const
    {
        return ChainedCompletion<F>{*this, std::move(first)};
    }
    Callback<Fault> failed() const { return {context, onFailure}; }
    operator Callback<Fault>() const { return failed(); }

private:
    template <class F>
    friend struct ChainedCompletion;
    QPointer<QObject> context;
    std::function<void()> onSuccess;
    std::function<void(const Fault &)> onFailure;
};

// What after() makes.
template <class F>
struct ChainedCompletion
{
    CompletionHandler done;
    F first;
    template <class... A>
    operator Callback<A...>() const
    {
        return {done, [done = done, first = first](const A &...answer) {
                    if constexpr (std::is_invocable_v<const F &, const A &...>)
                        first(answer...);
                    else
                        first();
                    done();
                }};
    }
    Callback<Fault> failed() const { return done.failed(); }
};
