#pragma once

#include <QPointer>
#include <functional>

// Runs a handler and hands an exception that escapes it to the uncaught-error handler instead of the event loop.
void guarded(const std::function<void()> &handler);
// Called with the text of every error that escapes a handler; the log takes them until one is set.
void setUncaughtErrorHandler(std::function<void(const QString &)> handler);

// A callback that belongs to somebody: written {this, [this](const Answer &answer) { ... }}.
// When the owner is gone it is not called.
template <class... A>
class Reply
{
public:
    Reply() = default;
    Reply(std::nullptr_t) {}
    template <class F>
    requires std::is_invocable_v<F, A...> Reply(const QObject *owner, F function)
        : owner(owner)
        , function(std::move(function))
    {}

    explicit operator bool() const { return function && owner; }
    void operator()(A... arguments) const
    {
        if (*this)
            guarded([&] { function(arguments...); });
    }

private:
    QPointer<const QObject> owner;
    std::function<void(A...)> function;
};

// Tells the answer to the last question from answers to earlier ones:
//     ask(..., {this, latest([this](const Rows &rows) { show(rows); })});
class Latest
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
    void forget() { ++*count; }

private:
    std::shared_ptr<quint64> count = std::make_shared<quint64>(0);
};
