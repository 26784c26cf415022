#include "base/timer.h"

#include "base/callback.h"

QTimer *TimerUtil::timer()
{
    static auto *timer = [] { // the main window starts and stops it
        auto *timer = new QTimer;
        timer->setInterval(1000);
        return timer;
    }();
    return timer;
}

PeriodicTask::PeriodicTask(int seconds, std::function<void()> work)
    : intervalSeconds(seconds)
    , work(std::move(work))
{}

void PeriodicTask::start()
{
    if (!timerConnection)
        timerConnection = connect(TimerUtil::timer(), &QTimer::timeout, this, &PeriodicTask::countSecondAndRunIfDue);
}

void PeriodicTask::stop()
{
    disconnect(timerConnection);
    timerConnection = {};
}

void PeriodicTask::countSecondAndRunIfDue()
{
    if (++elapsedSeconds < intervalSeconds)
        return;
    elapsedSeconds = 0;
    runCatchingErrors(work);
}
