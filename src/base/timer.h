#pragma once

#include <QTimer>
#include <functional>

namespace TimerUtil {
// The timer for all periodic work. It ticks once a second while the main window is open.
QTimer *timer();
} // namespace TimerUtil

// Runs `work` at an interval of `seconds`. After stop(), start() continues the current interval instead of beginning a
// new one.
class PeriodicTask : public QObject
{
public:
    static constexpr int aboutOneMinute = 61; // seconds; for work that needn't be done exactly every minute

    PeriodicTask(int seconds, std::function<void()> work);

    void start();
    void stop();
    void setInterval(int seconds) { intervalSeconds = seconds; }
    void reset() { elapsedSeconds = 0; } // begins a new interval
    void countSecondAndRunIfDue();

private:
    int intervalSeconds;
    int elapsedSeconds = 0;
    std::function<void()> work;
    QMetaObject::Connection timerConnection;
};
