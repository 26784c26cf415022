#pragma once

#include "base/user_action.h"

#include <QCoreApplication>
#include <QPointer>
#include <QSharedData>
#include <functional>

// Runs a handler, and passes any exception to the uncaught-error handler instead of the event loop.
void runCatchingErrors(const std::function<void()> &handler);
// Receives the text of each exception that escapes a handler. By default, it is logged.
void setUncaughtErrorHandler(std::function<void(const QString &)> handler);
// Passes an error to the uncaught-error handler without throwing it.
void reportUncaughtError(const QString &error);

// The part of a Callback that doesn't depend on its argument types. The arguments are passed as void pointers, so less
// code is generated for each type.
class CallbackBase
{
public:
    CallbackBase() = default;
    explicit operator bool() const { return function && ownerPointer; }
    const QObject *owner() const { return ownerPointer; }
    void call(const void *const *arguments) const;

protected:
    struct Function : QSharedData
    {
        virtual ~Function() = default;
        virtual void call(const void *const *arguments) = 0;
    };
    CallbackBase(const QObject *owner, Function *function)
        : ownerPointer(owner)
        , function(function)
    {}

private:
    QPointer<const QObject> ownerPointer;
    QExplicitlySharedDataPointer<Function> function;
    UserActionId originUserAction = UserActionId::current();
};

// A callback with an owner: {this, [this](const Reply &reply) { ... }}, or {this, &RoomList::showReply} for a member
// function of the owner. It isn't called once the owner is destroyed. A function that passes its result on to another
// callback can use that callback in place of the owner:
//
//     {done, [done](const Rows &rows) { done(sorted(rows)); }}
//
// The function runs as part of the user action (the key press or click) in which the callback was created, even if a
// reply calls it later: see user_action.h. Only if code of a newer user action calls it, it runs as part of that one.
template <class... A>
class Callback : public CallbackBase
{
public:
    Callback() = default;
    Callback(std::nullptr_t) {}
    template <class F>
    requires std::is_invocable_v<F &, const A &...> Callback(const QObject *owner, F function)
        : CallbackBase(owner, storeFunction(std::move(function), std::index_sequence_for<A...>()))
    {}

    template <class Owner, class F>
    requires std::is_member_function_pointer_v<F> && std::is_invocable_v<F, Owner *, const A &...>
    Callback(Owner *owner, F memberFunction)
        : Callback(static_cast<const QObject *>(owner), std::bind_front(memberFunction, owner))
    {}

    // Has the same owner as another callback.
    template <class OtherCallback, class F>
    requires requires(const OtherCallback &other) { other.owner(); }
    Callback(const OtherCallback &other, F function)
        : Callback(other.owner(), std::move(function))
    {}
    // The application can't be the owner. It outlives the objects that the function uses, so the function could access
    // destroyed objects.
    template <class F>
    Callback(const QCoreApplication *, F) = delete;

    void operator()(A... arguments) const
    {
        const void *const argumentPointers[] = {&arguments..., nullptr}; // nullptr, since an array can't be empty
        call(argumentPointers);
    }

private:
    template <class F, std::size_t... I>
    static Function *storeFunction(F function, std::index_sequence<I...>)
    {
        struct StoredFunction : Function
        {
            explicit StoredFunction(F &&function)
                : function(std::move(function))
            {}
            void call([[maybe_unused]] const void *const *arguments) override
            {
                function(*static_cast<const A *>(arguments[I])...);
            }
            F function;
        };
        constexpr bool isStdFunction = requires { function.target_type(); };
        if constexpr (isStdFunction)
            if (!function) // an empty std::function makes an empty callback
                return nullptr;
        return new StoredFunction(std::move(function));
    }
};

// Returns a function that calls `function` and holds a token, such as a pause of the input. The token is released with
// the last copy of the returned function, usually after the call. If the callback's owner is destroyed earlier, the
// token is held until the request ends.
//
//     fetchRows(..., {this, releaseAfter(TypeAhead::pauseInput(this), [this](const Rows &rows) { show(rows); })});
template <class F>
[[nodiscard]] auto releaseAfter(std::shared_ptr<void> token, F function)
{
    return [function = std::move(function),
            token = std::move(token)](auto &&...arguments) -> std::invoke_result_t<const F &, decltype(arguments)...> {
        return function(std::forward<decltype(arguments)>(arguments)...);
    };
}

// Returns a function that releases a token before the reply to its request, for example when the user stops waiting:
//
//     const auto pause = std::make_shared<std::shared_ptr<void>>(TypeAhead::pauseInput(this));
//     fetchRows(..., {this, releaseAfter(pause, [this](const Rows &rows) { show(rows); })});
//     connect(stopButton, &QPushButton::clicked, this, createEarlyRelease(pause));
//
// `pause` is a pointer to the token, because the request keeps its own copy until the reply arrives. All copies lead to
// the same token, so this function can release it for all of them.
[[nodiscard]] inline auto createEarlyRelease(const std::shared_ptr<std::shared_ptr<void>> &token)
{
    return [weakToken = std::weak_ptr(token)] {
        if (const auto token = weakToken.lock())
            token->reset();
    };
}

// Ignores the reply to a request if a newer request has been sent meanwhile:
//
//     StaleReplyFilter latest;
//     fetchRows(..., {this, latest([this](const Rows &rows) { show(rows); })});
class StaleReplyFilter
{
public:
    template <class F>
    auto operator()(F function)
    {
        const quint64 ownNumber = ++*latestNumber;
        return [ownNumber, latestNumber = latestNumber, function = std::move(function)](auto &&...arguments) {
            if (ownNumber == *latestNumber)
                function(std::forward<decltype(arguments)>(arguments)...);
        };
    }
    void discardPending() { ++*latestNumber; }

private:
    // Shared with the callbacks, which may outlive this object.
    std::shared_ptr<quint64> latestNumber = std::make_shared<quint64>(0);
};
