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
// A failure callback may follow; without one the central notice tells the user. An answer that may be missing is
// declared as std::optional<FMasterDto>.
template <class Signature>
class Remote;

template <class Answer, class... Arguments>
class Remote<Answer(Arguments...)>
{
public:
    using Success = std::conditional_t<std::is_void_v<Answer>, Reply<>, Reply<Answer>>;

    constexpr Remote(const char *destination, const char *method, CallOptions options = {})
        : destination(destination)
        , method(method)
        , options(options)
    {}

    void operator()(const Arguments &...arguments, Success success = {}, Reply<Fault> failure = {}) const
    {
        at({}, arguments..., std::move(success), std::move(failure));
    }

    // The same on another server.
    void at(const QString &endpoint, const Arguments &...arguments, Success success = {},
            Reply<Fault> failure = {}) const
    {
        RemoteCall call;
        call.destination = QString::fromLatin1(destination);
        call.operation = QString::fromLatin1(method);
        call.options = options;
        (add(call.arguments, arguments), ...);
        call.failure = std::move(failure);
        call.endpoint = endpoint;
        if constexpr (std::is_void_v<Answer>) {
            call.success = [success](const QVariant &) { success(); };
        } else if constexpr (std::is_same_v<Answer, QVariant>) {
            call.success = [success](const QVariant &answer) { success(answer); };
        } else {
            know(static_cast<const Answer *>(nullptr));
            call.answerType = QMetaType::fromType<Answer>();
            call.success = [success](const QVariant &answer) {
                success(*static_cast<const Answer *>(answer.constData()));
            };
        }
        Service::send(std::move(call));
    }

private:
    // Only a part that is known can be read.
    template <class T>
    static void know(const std::optional<T> *)
    {
        RecordType::knowPart<T>();
    }
    static void know(const void *) {}

    static void add(QVariantList &list, const HotelIds &ids)
    {
        list << QVariant::fromValue(ids.group) << QVariant::fromValue(ids.hotel);
    }
    template <class T>
    static void add(QVariantList &list, const T &argument)
    {
        list << QVariant::fromValue(argument);
    }
    static void add(QVariantList &list, const HotelIdTexts &ids)
    {
        list << ids.group.toString() << ids.hotel.toString();
    }

    const char *destination;
    const char *method;
    CallOptions options;
};
