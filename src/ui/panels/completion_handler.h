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
    // `onFailure` is called after each failure, and usually calls showFaultOfChange(). Without it, the program reports
    // the failure itself.
    CompletionHandler(QObject *owner, std::function<void()> onSuccess,
                      std::function<void(const Fault &)> onFailure = {})
        : callbackOwner(owner)
        , onSuccess(std::move(onSuccess))
        , onFailure(std::move(onFailure))
    {}
    // Converts to a callback for any reply. The reply itself is ignored.
    template <class... Reply>
    operator Callback<Reply...>() const
    {
        return {callbackOwner, [onSuccess = onSuccess](const Reply &...) { onSuccess(); }};
    }
    const QObject *owner() const { return callbackOwner; }
    // Reports success.
    void operator()() const
    {
        const Callback<> reportSuccess = *this; // does nothing if the owner was deleted
        reportSuccess();
    }
    // Returns a callback that passes the reply to `handleReply`, and then reports success:
    //     FMasterFacadeService::cancelCheckIn(id, false,
    //                                         done.withReplyHandler([this](const FMasterDto &stay) { show(stay); }));
    template <class F>
    auto withReplyHandler(F handleReply) const
    {
        return CompletionWithReplyHandler<F>{*this, std::move(handleReply)};
    }
    Callback<Fault> failureCallback() const { return {callbackOwner, onFailure}; }
    operator Callback<Fault>() const { return failureCallback(); } // the compiler prefers this to the template above

private:
    template <class F>
    friend struct CompletionWithReplyHandler;
    QPointer<QObject> callbackOwner;
    std::function<void()> onSuccess;
    std::function<void(const Fault &)> onFailure;
};

// The result of CompletionHandler::withReplyHandler().
template <class F>
struct CompletionWithReplyHandler
{
    CompletionHandler completionHandler;
    F handleReply;
    template <class... Reply>
    operator Callback<Reply...>() const
    {
        return {completionHandler.owner(),
                [done = completionHandler, handleReply = handleReply](const Reply &...reply) {
                    if constexpr (std::is_invocable_v<const F &, const Reply &...>)
                        handleReply(reply...);
                    else // the handler doesn't need the reply
                        handleReply();
                    done();
                }};
    }
    Callback<Fault> failureCallback() const { return completionHandler.failureCallback(); }
};
