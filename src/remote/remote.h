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
// The lines are the server's published calls, whether a screen calls them yet or not. A failure callback may follow;
// without one the central notice tells the user. An action's `done` is both callbacks. An answer that may be missing is
// declared as std::optional<FMasterDto>.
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

    // Who hears of it either way.
    template <class Both>
    requires requires(const Both &both) { both.failed(); }
    void operator()(const Arguments &...arguments, const Both &both) const
    {
        callAtEndpoint({}, arguments..., Success(both), both.failed());
    }

    // The same on another server.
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
            return TypeOf<Answer>::get();
    }

    const char *destination;
    const char *method;
    CallOptions options;
};
