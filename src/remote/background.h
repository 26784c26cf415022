#pragma once

#include "base/reply.h"
#include "remote/fault.h"

#include <memory>
#include <optional>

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
    struct Action
    {
        Reply<Fault> failed{};
        std::shared_ptr<void> token{};                                    // lives as long as any of it is on its way
        std::shared_ptr<bool> hasChanged = std::make_shared<bool>(false); // or may have
    };
    explicit OnBehalf(const Action &action);
    explicit OnBehalf(const Reply<Fault> &failed, const std::shared_ptr<void> &token = {})
        : OnBehalf(Action{failed, token})
    {}
    ~OnBehalf();
    Q_DISABLE_COPY(OnBehalf)
    static const Action &current();

private:
    const Action outer;
};

// What holds for calls that are sent now: both of the above.
class SentBy
{
public:
    SentBy()
        : action(OnBehalf::current())
    {
        if (const auto *background = Background::current())
            quiet = background->failure;
    }
    // Both hold again as long as this lives.
    class Again
    {
    public:
        explicit Again(const SentBy &by)
            : action(by.action)
        {
            if (by.quiet)
                background.emplace(*by.quiet);
        }

    private:
        const OnBehalf action;
        std::optional<Background> background;
    };
    // Who hears of a failure; nobody where the central notice tells it.
    Reply<Fault> failed() const { return quiet.value_or(action.failed); }

private:
    OnBehalf::Action action;
    std::optional<Reply<Fault>> quiet;
};

// Goes on after a question, a timer or another call as if nothing had been in between:
//     connect(&pause, &QTimer::timeout, this, carried([this] { ask(); }));
template <class F>
auto carried(F function)
{
    return [by = SentBy(), function = std::move(function)](auto &&...arguments) {
        const SentBy::Again goesOn(by);
        function(std::forward<decltype(arguments)>(arguments)...);
    };
}
