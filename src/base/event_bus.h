#pragma once

#include <QPointer>
#include <functional>

// An event and its payload types. Events connect parts of the program that don't depend on each other:
//     inline constexpr CommonEvent<QString> MASTER_REFRESH{"master_refresh"};
template <class... Payload>
struct CommonEvent
{
    const char *type;
    bool allowsSeveralHandlers = false;
};

// Registers the handlers of events and calls them. An event without `allowsSeveralHandlers` has only one handler: while
// it is registered, listen() ignores all others. A handler is removed when its owner is destroyed.
//     EventLocator::listen(EventTypes::MASTER_REFRESH, this, [this](const QString &step) { refresh(step); });
//     EventLocator::dispatchEvent(EventTypes::MASTER_REFRESH, "masterStep4");
class EventLocator
{
public:
    // Because of std::type_identity_t, the compiler takes the payload types from the event, not from the other
    // arguments.
    template <class... P>
    static void listen(const CommonEvent<P...> &event, const QObject *owner,
                       std::type_identity_t<std::function<void(const P &...)>> handler)
    {
        addHandler(event.type, event.allowsSeveralHandlers, owner, [handler = std::move(handler)](const void *payload) {
            std::apply(handler, *static_cast<const std::tuple<const P &...> *>(payload));
        });
    }

    template <class... P>
    static void remove(const CommonEvent<P...> &event, const QObject *owner)
    {
        removeHandlers(event.type, owner);
    }

    // Calls the handlers directly and returns when they have finished.
    template <class... P>
    static void dispatchEvent(const CommonEvent<P...> &event, const std::type_identity_t<P> &...payload)
    {
        const std::tuple<const P &...> payloads(payload...);
        callHandlers(event.type, &payloads);
    }

    template <class... P>
    static bool hasEventListener(const CommonEvent<P...> &event)
    {
        return hasHandler(event.type);
    }

private:
    using Handler = std::function<void(const void *payload)>;
    static void addHandler(const char *type, bool allowsSeveralHandlers, const QObject *owner, Handler handler);
    static void removeHandlers(const char *type, const QObject *owner);
    static void callHandlers(const char *type, const void *payload);
    static bool hasHandler(const char *type);
};
