#pragma once

#include <QTimer>
#include <functional>

namespace TimerUtil {
// The one-second tick behind all periodic work. It runs while the main window is open.
QTimer *timer();
} // namespace TimerUtil

// Work that is due every so many ticks. It counts while it is started, and keeps its count when it is stopped.
class PeriodicTask : public QObject
{
public:
    PeriodicTask(int ticks, std::function<void()> work);

    void start();
    void stop();
    void setInterval(int ticks) { interval = ticks; }
    void reset() { count = 0; }
    void tick();

private:
    int interval;
    int count = 0;
    std::function<void()> work;
    QMetaObject::Connection timerConnection;
};
