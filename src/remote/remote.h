#pragma once

#include "base/record.h"
#include "remote/service.h"

template <class T>
concept HotelIdsArgument =
    std::is_same_v<T, HotelIds> || std::is_same_v<T, HotelIdTexts> || std::is_same_v<T, NullHotelIds>;

// The arguments of a remote method before the ids of the hotel, the ids, and the arguments after them. The caller
// passes only the first and the last group.
template <class Before, class Ids, class After>
struct ArgumentGroups;

// Used when no arguments are left, because the method has no ids.
template <class Signature, class... Before>
struct SplitAtHotelIds
{
    using Groups = ArgumentGroups<void(Before...), void(), void()>;
};
// Moves the next argument to `Before`, and goes on with the remaining ones.
template <class Reply, class Next, class... After, class... Before>
struct SplitAtHotelIds<Reply(Next, After...), Before...> : SplitAtHotelIds<Reply(After...), Before..., Next>
{};
// Used when the next argument is the ids.
template <class Reply, HotelIdsArgument Ids, class... After, class... Before>
struct SplitAtHotelIds<Reply(Ids, After...), Before...>
{
    using Groups = ArgumentGroups<void(Before...), void(Ids), void(After...)>;
};

// A remote method, declared in one line and called like a function:
//
//     namespace FMasterFacadeService {
//     inline constexpr auto destination = "fMasterFacadeService";
//     inline constexpr Remote<FMasterDto(HotelIds, FMasterDto stay)> saveWalkIn{destination, "saveWalkIn"};
//     }
//     FMasterFacadeService::saveWalkIn(stay, {this, [this](const FMasterDto &saved) { show(saved); }});
//
// `HotelIds`, the ids of the hotel where the user is logged in, are added to the call. A call for another hotel says
// so:
//
//     FMasterFacadeService::saveWalkIn.forHotel({groupId, hotelId})(stay, saved);
//
// A second callback can handle failures. Without it, the program shows a general error message. The CompletionHandler
// `done` of an action can be passed in place of both callbacks. If the server may reply with null, the result is
// declared as std::optional<FMasterDto>. All methods that the server publishes are declared, even if this program
// doesn't use them.
template <class Signature, class Groups = typename SplitAtHotelIds<Signature>::Groups>
class Remote;

template <class Reply, class... Arguments, class... Before, class... Ids, class... After>
class Remote<Reply(Arguments...), ArgumentGroups<void(Before...), void(Ids...), void(After...)>>
{
public:
    using Success = std::conditional_t<std::is_void_v<Reply>, Callback<>, Callback<Reply>>;

    constexpr Remote(const char *destination, const char *method, CallOptions options = {})
        : destination(destination)
        , method(method)
        , options(options)
    {}

    void operator()(const Before &...before, const After &...after, Success success = {},
                    Callback<Fault> failure = {}) const
    {
        callAtEndpoint({}, before..., after..., std::move(success), std::move(failure));
    }

    // `completion` handles success and failure, like the CompletionHandler of an action.
    template <class Completion>
    requires requires(const Completion &completion) { completion.failureCallback(); }
    void operator()(const Before &...before, const After &...after, const Completion &completion) const
    {
        callAtEndpoint({}, before..., after..., Success(completion), completion.failureCallback());
    }

    // Rejects calls that pass the ids as an argument. Otherwise, `{}` could be mistaken for an empty callback.
    void operator()(const Arguments &..., Success = {}, Callback<Fault> = {}) const
        requires(sizeof...(Ids) > 0) = delete;

    Remote forHotel(const HotelIds &ids) const requires(sizeof...(Ids) > 0)
    {
        auto copy = *this;
        copy.otherHotel = ids;
        return copy;
    }

    // Calls the method on another server. If `endpoint` is empty, uses the usual server.
    void callAtEndpoint(const QString &endpoint, const Before &...before, const After &...after, Success success = {},
                        Callback<Fault> failure = {}) const
    {
        // `Ids` contains one type, or none if the method has no ids. HotelIds() are those of the current hotel.
        Service::send({destination, method, options}, {before..., Ids{otherHotel.value_or(HotelIds())}..., after...},
                      replyType(), success, failure, endpoint);
    }

private:
    static QMetaType replyType()
    {
        if constexpr (std::is_void_v<Reply> || std::is_same_v<Reply, QVariant>)
            return {};
        else
            return MetaTypeOf<Reply>::get();
    }

    const char *destination;
    const char *method;
    CallOptions options;
    std::optional<HotelIds> otherHotel; // instead of the one where the user is logged in
};
