#pragma once

#include <QTimer>
#include <functional>

namespace TimerUtil {
// The one-second tick behind all periodic work. It runs while the main window is open.
QTimer *timer();
} // namespace TimerUtil

// Work that is due every so many ticks. It counts while it is started, and keeps its count when it is stopped.
class TickJob : public QObject
{
public:
    TickJob(int ticks, std::function<void()> work);

    void start();
    void stop();
    void setEvery(int ticks) { every = ticks; }
    void reset() { count = 0; }
    void tick();

private:
    int every;
    int count = 0;
    std::function<void()> work;
    QMetaObject::Connection ticking;
};
