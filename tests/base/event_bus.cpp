#include "base/event_bus.h"

#include "base/reply.h"

#include <QTest>

inline constexpr CommonEvent<QString, int> RoomChanged{"roomChanged"};
inline constexpr CommonEvent<> Closed{"closed"};
inline constexpr CommonEvent<> News{"news", true};

class EventBusTest : public QObject
{
    Q_OBJECT

    QStringList heard;
    std::function<void(const QString &, const int &)> noting(const QString &who)
    {
        return [this, who](const QString &room, int floor) { heard << who + room + QString::number(floor); };
    }

private Q_SLOTS:
    void init() { heard.clear(); }

    void firstHandlerStaysUntilItGoes()
    {
        auto first = std::make_unique<QObject>();
        QObject second;
        EventLocator::dispatchEvent(RoomChanged, "0", 0);
        EventLocator::listen(RoomChanged, first.get(), noting("a"));
        EventLocator::listen(RoomChanged, &second, noting("b"));
        EventLocator::remove(RoomChanged, &second);
        EventLocator::dispatchEvent(RoomChanged, "101", 1);
        first.reset();
        QVERIFY2(!EventLocator::hasEventListener(RoomChanged), "a second handler is not kept for later");
        EventLocator::listen(RoomChanged, &second, noting("b"));
        EventLocator::dispatchEvent(RoomChanged, "102", 1);
        EventLocator::remove(RoomChanged, &second);
        EventLocator::dispatchEvent(RoomChanged, "103", 1);
        QCOMPARE(heard, QStringList({"a1011", "b1021"}));
    }

    void everybodyHearsNews()
    {
        QObject listener;
        for (const auto *who : {"a", "b"})
            EventLocator::listen(News, &listener, [this, who] { heard << who; });
        EventLocator::dispatchEvent(News);
        QCOMPARE(heard, QStringList({"a", "b"}));
    }

    void handlersMayRaiseRemoveAndFail()
    {
        auto window = std::make_unique<QObject>();
        QObject other;
        QStringList errors;
        setUncaughtErrorHandler([&](const QString &error) { errors << error; });
        EventLocator::listen(RoomChanged, &other, noting("a"));
        EventLocator::listen(Closed, window.get(), [&] {
            EventLocator::dispatchEvent(RoomChanged, "101", 1);
            window.reset();
            throw std::runtime_error("lost");
        });
        EventLocator::dispatchEvent(Closed);
        setUncaughtErrorHandler({});
        QCOMPARE(heard, QStringList{"a1011"});
        QCOMPARE(errors, QStringList{"lost"});
        QVERIFY(!EventLocator::hasEventListener(Closed));
    }
};

QTEST_GUILESS_MAIN(EventBusTest)
#include "event_bus.moc"
