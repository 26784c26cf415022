#include "base/event_bus.h"

#include "base/callback.h"

#include <QTest>

inline constexpr CommonEvent<QString, int> RoomChanged{"roomChanged"};
inline constexpr CommonEvent<> Closed{"closed"};
inline constexpr CommonEvent<> News{"news", true};

class EventBusTest : public QObject
{
    Q_OBJECT

    QStringList receivedEvents;
    std::function<void(const QString &, const int &)> recordingHandler(const QString &handlerName)
    {
        return [this, handlerName](const QString &room, int floor) {
            receivedEvents << handlerName + room + QString::number(floor);
        };
    }

private Q_SLOTS:
    void init() { receivedEvents.clear(); }

    void firstHandlerStaysUntilRemoved()
    {
        auto first = std::make_unique<QObject>();
        QObject second;
        EventLocator::dispatchEvent(RoomChanged, "0", 0);
        EventLocator::listen(RoomChanged, first.get(), recordingHandler("a"));
        EventLocator::listen(RoomChanged, &second, recordingHandler("b"));
        EventLocator::remove(RoomChanged, &second);
        EventLocator::dispatchEvent(RoomChanged, "101", 1);
        first.reset();
        QVERIFY2(!EventLocator::hasEventListener(RoomChanged), "a replaced handler must not become active again");
        EventLocator::listen(RoomChanged, &second, recordingHandler("b"));
        EventLocator::dispatchEvent(RoomChanged, "102", 1);
        EventLocator::remove(RoomChanged, &second);
        EventLocator::dispatchEvent(RoomChanged, "103", 1);
        QCOMPARE(receivedEvents, QStringList({"a1011", "b1021"}));
    }

    void broadcastReachesAllHandlers()
    {
        QObject listener;
        for (const auto *handler : {"a", "b"})
            EventLocator::listen(News, &listener, [this, handler] { receivedEvents << handler; });
        EventLocator::dispatchEvent(News);
        QCOMPARE(receivedEvents, QStringList({"a", "b"}));
    }

    void handlersMayEmitRemoveAndThrow()
    {
        auto window = std::make_unique<QObject>();
        QObject other;
        QStringList errors;
        setUncaughtErrorHandler([&](const QString &error) { errors << error; });
        EventLocator::listen(RoomChanged, &other, recordingHandler("a"));
        EventLocator::listen(Closed, window.get(), [&] {
            EventLocator::dispatchEvent(RoomChanged, "101", 1);
            window.reset();
            throw std::runtime_error("lost");
        });
        EventLocator::dispatchEvent(Closed);
        setUncaughtErrorHandler({});
        QCOMPARE(receivedEvents, QStringList{"a1011"});
        QCOMPARE(errors, QStringList{"lost"});
        QVERIFY(!EventLocator::hasEventListener(Closed));
    }
};

QTEST_GUILESS_MAIN(EventBusTest)
#include "event_bus.moc"
