#pragma once

#include "base/user_action.h"

#include <QCoreApplication>
#include <QPointer>
#include <QSharedData>
#include <functional>

// Runs a handler and hands an exception that escapes it to the uncaught-error handler instead of the event loop.
void runCatchingErrors(const std::function<void()> &handler);
// Called with the text of every error that escapes a handler; the log takes them until one is set.
void setUncaughtErrorHandler(std::function<void(const QString &)> handler);

// What all replies share, without the types of their arguments: those are passed as untyped memory, so that a caller
// compiles little more than its own function.
class AnyCallback
{
public:
    AnyCallback() = default;
    explicit operator bool() const { return function && ownerPointer; }
    const QObject *owner() const { return ownerPointer; }
    void call(const void *const *arguments) const;

protected:
    struct Function : QSharedData
    {
        virtual ~Function() = default;
        virtual void call(const void *const *arguments) = 0;
    };
    AnyCallback(const QObject *owner, Function *function)
        : ownerPointer(owner)
        , function(function)
    {}

private:
    QPointer<const QObject> ownerPointer;
    QExplicitlySharedDataPointer<Function> function;
    UserAction userAction = UserAction::current();
};

// A callback that belongs to somebody: written {this, [this](const Answer &answer) { ... }}.
// When the owner is gone it is not called. What is asked for another's sake belongs to whoever waits for that:
// {answer, [answer](const Rows &rows) { answer(inOrder(rows)); }}.
// What it does follows from the key or click for which it was given, also when something older has held it up.
template <class... A>
class Callback : public AnyCallback
{
public:
    Callback() = default;
    Callback(std::nullptr_t) {}
    template <class F>
    requires std::is_invocable_v<F &, const A &...> Callback(const QObject *owner, F function)
        : AnyCallback(owner, hold(std::move(function), std::index_sequence_for<A...>()))
    {}

    template <class Awaited, class F>
    requires requires(const Awaited &awaited) { awaited.owner(); }
    Callback(const Awaited &awaited, F function)
        : Callback(awaited.owner(), std::move(function))
    {}
    // The program outlives all that a function uses.
    template <class F>
    Callback(const QCoreApplication *, F) = delete;

    void operator()(A... arguments) const
    {
        const void *const raw[] = {&arguments..., nullptr};
        call(raw);
    }

private:
    template <class F, std::size_t... I>
    static Function *hold(F function, std::index_sequence<I...>)
    {
        struct Held : Function
        {
            explicit Held(F &&function)
                : function(std::move(function))
            {}
            void call([[maybe_unused]] const void *const *arguments) override
            {
                function(*static_cast<const A *>(arguments[I])...);
            }
            F function;
        };
        if constexpr (requires { function.target_type(); }) // a std::function may hold nothing
            if (!function)
                return nullptr;
        return new Held(std::move(function));
    }
};

// Tells the answer to the last question from answers to earlier ones:
//     ask(..., {this, latest([this](const Rows &rows) { show(rows); })});
class StaleReplyFilter
{
public:
    template <class F>
    auto operator()(F function)
    {
        return [count = count, mine = ++*count, function = std::move(function)](auto &&...arguments) {
            if (mine == *count)
                function(std::forward<decltype(arguments)>(arguments)...);
        };
    }
    // Answers that are still out are dropped.
    void discardPending() { ++*count; }

private:
    std::shared_ptr<quint64> count = std::make_shared<quint64>(0);
};
