#pragma once

#include "base/callback.h"
#include "remote/fault.h"

#include <memory>
#include <optional>

// While this object exists, remote calls are sent in the background, for example to look up a guest while the user
// types. They don't block the window with the busy mask. If such a call fails and its caller has no failure callback,
// `failure` is called instead of showing an error.
class BackgroundCallScope
{
public:
    explicit BackgroundCallScope(Callback<Fault> failure);
    // Emits a signal on failure: const BackgroundCallScope scope(this, &Pricing::queryFailed);
    template <class Owner>
    BackgroundCallScope(Owner *owner, void (Owner::*failed)(const Fault &fault))
        : BackgroundCallScope(Callback<Fault>(owner, [=](const Fault &fault) { (owner->*failed)(fault); }))
    {}
    ~BackgroundCallScope();
    Q_DISABLE_COPY(BackgroundCallScope)

    static const BackgroundCallScope *current();
    const Callback<Fault> onFailure;

private:
    const BackgroundCallScope *const outer;
};

// While this object exists, remote calls are sent in the background, and their failures are ignored.
struct IgnoreFailuresScope : BackgroundCallScope
{
    IgnoreFailuresScope();
};

// Remote calls that are sent while this object exists belong to an action, such as "check in". So do the calls that
// are sent while their replies are handled. If a call that changes data fails and its caller has no failure callback,
// the action's failure callback is called:
//     const ActionCallScope scope(done.failureCallback());
class ActionCallScope
{
public:
    struct Action
    {
        Callback<Fault> failureCallback{};
        // For example, a pause of the input. It is released when no call of the action is pending any more.
        std::shared_ptr<void> tokenHeldByPendingCalls{};
        // Set to true when a call that changes data is sent.
        std::shared_ptr<bool> hasSentChange = std::make_shared<bool>(false);
    };
    explicit ActionCallScope(const Action &action);
    explicit ActionCallScope(const Callback<Fault> &failed, const std::shared_ptr<void> &token = {})
        : ActionCallScope(Action{failed, token})
    {}
    ~ActionCallScope();
    Q_DISABLE_COPY(ActionCallScope)
    static const Action &current();

private:
    const Action previousAction;
};

// Stores the BackgroundCallScope and the ActionCallScope that are active when it is created, so that later code can
// restore them.
class CallContext
{
public:
    CallContext()
        : action(ActionCallScope::current())
    {
        if (const auto *background = BackgroundCallScope::current())
            backgroundFailureCallback = background->onFailure;
    }
    // Restores the stored scopes while this object exists. If there was no BackgroundCallScope, the present one stays.
    class Scope
    {
    public:
        explicit Scope(const CallContext &context)
            : action(context.action)
        {
            if (context.backgroundFailureCallback)
                background.emplace(*context.backgroundFailureCallback);
        }

    private:
        const ActionCallScope action;
        std::optional<BackgroundCallScope> background;
    };
    // Returns the failure callback of these scopes. If there is none, returns an empty callback. The program then shows
    // its general error message.
    Callback<Fault> failureCallback() const { return backgroundFailureCallback.value_or(action.failureCallback); }

private:
    ActionCallScope::Action action;
    std::optional<Callback<Fault>> backgroundFailureCallback;
};

// Wraps a function so that it runs in the current scopes, even if it is called later by a dialog, a timer or the reply
// to another call:
//     connect(&timer, &QTimer::timeout, this, bindToCallContext([this] { fetchRows(); }));
template <class F>
auto bindToCallContext(F function)
{
    return [context = CallContext(), function = std::move(function)](auto &&...arguments) {
        const CallContext::Scope scope(context);
        function(std::forward<decltype(arguments)>(arguments)...);
    };
}
