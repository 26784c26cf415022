#pragma once

#include "ui/panels/fault_message.h"

template <class F>
struct CompletionWithReplyHandler;

// Tells the action, dialog or tile that started an operation, such as a payment, whether it has succeeded. Can be
// passed to any remote method in place of its callbacks for success and failure:
//     AccountFacadeService::updateTaremark(line, remark, done);
// If the operation makes several calls, pass this only to the last one. Failures of the others are reported
// automatically. The user is told of each failure, and can then reload the data or send the request again.
class CompletionHandler
{
public:
    // `end` is called after success, `fail` after each failure. `fail` usually calls showFault().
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
    // Returns a callback that passes the reply to the function `first`, and then reports success:
    //     FMasterFacadeService::cancelCheckIn(id, false,
    //                                         done.withReplyHandler([this](const FMasterDto &stay) { show(stay); }));
    template <class F>
    auto withReplyHandler(F first) const
    {
        return CompletionWithReplyHandler<F>{*this, std::move(first)};
    }
    Callback<Fault> failureCallback() const { return {context, onFailure}; }
    operator Callback<Fault>() const { return failureCallback(); }

private:
    template <class F>
    friend struct CompletionWithReplyHandler;
    QPointer<QObject> context;
    std::function<void()> onSuccess;
    std::function<void(const Fault &)> onFailure;
};

// The result of CompletionHandler::withReplyHandler().
template <class F>
struct CompletionWithReplyHandler
{
    CompletionHandler completionHandler;
    F first;
    template <class... A>
    operator Callback<A...>() const
    {
        return {completionHandler, [done = completionHandler, first = first](const A &...answer) {
                    if constexpr (std::is_invocable_v<const F &, const A &...>)
                        first(answer...);
                    else
                        first();
                    done();
                }};
    }
    Callback<Fault> failureCallback() const { return completionHandler.failureCallback(); }
};
