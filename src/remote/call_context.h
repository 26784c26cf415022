#pragma once

#include "base/callback.h"
#include "remote/fault.h"

#include <memory>
#include <optional>

// Calls that are sent while one of these lives run in the background, such as look-ups while somebody types: without
// the input mask, and a failure that the caller doesn't handle goes here instead of into a notice.
class BackgroundScope
{
public:
    explicit BackgroundScope(Callback<Fault> failure);
    // The failure is a signal: const Background quiet(this, &Pricing::failed);
    template <class Owner>
    BackgroundScope(Owner *owner, void (Owner::*failed)(const Fault &fault))
        : BackgroundScope(Callback<Fault>(owner, [=](const Fault &fault) { (owner->*failed)(fault); }))
    {}
    ~BackgroundScope();
    Q_DISABLE_COPY(BackgroundScope)

    static const BackgroundScope *current();
    const Callback<Fault> onFailure;

private:
    const BackgroundScope *const outer;
};

// The same for calls whose failure nobody needs to hear of.
struct IgnoreFailures : BackgroundScope
{
    IgnoreFailures();
};

// What is sent while one of these lives belongs to an action, and so does all that follows from its answers. A change
// among it that fails, and whose caller doesn't handle that, fails to the action:
//     const OnBehalf action(done.failed());
class ActionScope
{
public:
    struct Action
    {
        Callback<Fault> failed{};
        std::shared_ptr<void> token{};                                    // lives as long as any of it is on its way
        std::shared_ptr<bool> hasChanged = std::make_shared<bool>(false); // or may have
    };
    explicit ActionScope(const Action &action);
    explicit ActionScope(const Callback<Fault> &failed, const std::shared_ptr<void> &token = {})
        : ActionScope(Action{failed, token})
    {}
    ~ActionScope();
    Q_DISABLE_COPY(ActionScope)
    static const Action &current();

private:
    const Action outer;
};

// What holds for calls that are sent now: both of the above.
class CallContext
{
public:
    CallContext()
        : action(ActionScope::current())
    {
        if (const auto *background = BackgroundScope::current())
            backgroundFailure = background->onFailure;
    }
    // Both hold again as long as this lives.
    class AllotmentScope
    {
    public:
        explicit AllotmentScope(const CallContext &by)
            : action(by.action)
        {
            if (by.backgroundFailure)
                background.emplace(*by.backgroundFailure);
        }

    private:
        const ActionScope action;
        std::optional<BackgroundScope> background;
    };
    // Who hears of a failure; nobody where the central notice tells it.
    Callback<Fault> failed() const { return backgroundFailure.value_or(action.failed); }

private:
    ActionScope::Action action;
    std::optional<Callback<Fault>> backgroundFailure;
};

// Goes on after a question, a timer or another call as if nothing had been in between:
//     connect(&pause, &QTimer::timeout, this, carried([this] { ask(); }));
template <class F>
auto inCallContext(F function)
{
    return [by = CallContext(), function = std::move(function)](auto &&...arguments) {
        const CallContext::AllotmentScope goesOn(by);
        function(std::forward<decltype(arguments)>(arguments)...);
    };
}
