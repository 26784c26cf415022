#include "base/event_bus.h"

#include "base/callback.h"

#include <QHash>

namespace {

struct EventListener
{
    QPointer<const QObject> owner;
    std::function<void(const void *payload)> handler;
};

// Returns the listeners of an event, after removing those whose owners have been destroyed.
QList<EventListener> &listenersOfEvent(const char *type)
{
    static QHash<QByteArray, QList<EventListener>> listenersByEvent;
    auto &eventListeners = listenersByEvent[type];
    eventListeners.removeIf([](const EventListener &listener) { return !listener.owner; });
    return eventListeners;
}

} // namespace

void EventLocator::addHandler(const char *type, bool allowsSeveralHandlers, const QObject *owner, Handler handler)
{
    auto &registeredListeners = listenersOfEvent(type);
    const bool isFirstHandler = registeredListeners.isEmpty();
    if (isFirstHandler || allowsSeveralHandlers) // otherwise, the handler is ignored
        registeredListeners.append({owner, std::move(handler)});
}

void EventLocator::removeHandlers(const char *type, const QObject *owner)
{
    listenersOfEvent(type).removeIf([owner](const EventListener &listener) { return listener.owner == owner; });
}

void EventLocator::callHandlers(const char *type, const void *payload)
{
    // Iterates over a copy, since handlers may add and remove listeners.
    for (const auto &listener : QList(listenersOfEvent(type)))
        if (listener.owner)
            runCatchingErrors([&] { listener.handler(payload); });
}

bool EventLocator::hasHandler(const char *type) { return !listenersOfEvent(type).isEmpty(); }
