#pragma once

#include "base/record.h"
#include "remote/service.h"

// A remote method, declared in one line and called like a function:
//
//     namespace FMasterFacadeService {
//     inline constexpr auto destination = "fMasterFacadeService";
//     inline constexpr Remote<FMasterDto(HotelIds, FMasterDto stay)> saveWalkIn{destination, "saveWalkIn"};
//     }
//     FMasterFacadeService::saveWalkIn({}, stay, {this, [this](const FMasterDto &saved) { show(saved); }});
//
// A second callback can handle failures. Without it, the program shows a general error message. The CompletionHandler
// `done` of an action can be passed in place of both callbacks. If the server may reply with null, the result is
// declared as std::optional<FMasterDto>. All methods that the server publishes are declared, even if this program
// doesn't use them.
template <class Signature>
class Remote;

template <class Answer, class... Arguments>
class Remote<Answer(Arguments...)>
{
public:
    using Success = std::conditional_t<std::is_void_v<Answer>, Callback<>, Callback<Answer>>;

    constexpr Remote(const char *destination, const char *method, CallOptions options = {})
        : destination(destination)
        , method(method)
        , options(options)
    {}

    void operator()(const Arguments &...arguments, Success success = {}, Callback<Fault> failure = {}) const
    {
        callAtEndpoint({}, arguments..., std::move(success), std::move(failure));
    }

    // `completion` handles success and failure, like the CompletionHandler of an action.
    template <class Completion>
    requires requires(const Completion &completion) { completion.failureCallback(); }
    void operator()(const Arguments &...arguments, const Completion &completion) const
    {
        callAtEndpoint({}, arguments..., Success(completion), completion.failureCallback());
    }

    void callAtEndpoint(const QString &endpoint, const Arguments &...arguments, Success success = {},
                        Callback<Fault> failure = {}) const
    {
        const RemoteArgument given[] = {arguments..., {}};
        Service::send({destination, method, options}, given, sizeof...(Arguments), replyType(), success, failure,
                      endpoint);
    }

private:
    static QMetaType replyType()
    {
        if constexpr (std::is_void_v<Answer> || std::is_same_v<Answer, QVariant>)
            return {};
        else
            return MetaTypeOf<Answer>::get();
    }

    const char *destination;
    const char *method;
    CallOptions options;
};
