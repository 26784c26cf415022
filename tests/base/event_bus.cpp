#include "base/event_bus.h"

#include "base/callback.h"

#include <QTest>

inline constexpr CommonEvent<QString, int> roomChangedEvent{"roomChanged"};
inline constexpr CommonEvent<> eventWithoutArguments{"closed"};
inline constexpr CommonEvent<> broadcastEvent{"news", true};

class EventBusTest : public QObject
{
    Q_OBJECT

    QStringList receivedEvents;
    std::function<void(const QString &, const int &)> recordingHandler(const QString &handlerName)
    {
        return [this, handlerName](const QString &room, int floor) {
            receivedEvents << handlerName + ": room " + room + ", floor " + QString::number(floor);
        };
    }

private Q_SLOTS:
    void init() { receivedEvents.clear(); }

    void firstHandlerStaysUntilRemoved()
    {
        auto first = std::make_unique<QObject>();
        QObject second;
        EventLocator::dispatchEvent(roomChangedEvent, "0", 0);
        EventLocator::listen(roomChangedEvent, first.get(), recordingHandler("a"));
        EventLocator::listen(roomChangedEvent, &second, recordingHandler("b"));
        EventLocator::remove(roomChangedEvent, &second);
        EventLocator::dispatchEvent(roomChangedEvent, "101", 1);
        first.reset();
        QVERIFY2(!EventLocator::hasEventListener(roomChangedEvent), "a replaced handler must not become active again");
        EventLocator::listen(roomChangedEvent, &second, recordingHandler("b"));
        EventLocator::dispatchEvent(roomChangedEvent, "102", 1);
        EventLocator::remove(roomChangedEvent, &second);
        EventLocator::dispatchEvent(roomChangedEvent, "103", 1);
        QCOMPARE(receivedEvents, QStringList({"a: room 101, floor 1", "b: room 102, floor 1"}));
    }

    void broadcastReachesAllHandlers()
    {
        QObject listener;
        for (const auto *handler : {"a", "b"})
            EventLocator::listen(broadcastEvent, &listener, [this, handler] { receivedEvents << handler; });
        EventLocator::dispatchEvent(broadcastEvent);
        QCOMPARE(receivedEvents, QStringList({"a", "b"}));
    }

    void handlersMayEmitRemoveAndThrow()
    {
        auto window = std::make_unique<QObject>();
        QObject other;
        QStringList errors;
        setUncaughtErrorHandler([&](const QString &error) { errors << error; });
        EventLocator::listen(roomChangedEvent, &other, recordingHandler("a"));
        EventLocator::listen(eventWithoutArguments, window.get(), [&] {
            EventLocator::dispatchEvent(roomChangedEvent, "101", 1);
            window.reset();
            throw std::runtime_error("lost");
        });
        EventLocator::dispatchEvent(eventWithoutArguments);
        setUncaughtErrorHandler({});
        QCOMPARE(receivedEvents, QStringList{"a: room 101, floor 1"});
        QCOMPARE(errors, QStringList{"lost"});
        QVERIFY(!EventLocator::hasEventListener(eventWithoutArguments));
    }
};

QTEST_GUILESS_MAIN(EventBusTest)
#include "event_bus.moc"
