#include "base/timer.h"

#include "base/reply.h"

QTimer *TimerUtil::timer()
{
    static auto *timer = [] {
        auto *timer = new QTimer;
        timer->setInterval(1000);
        return timer;
    }();
    return timer;
}

TickJob::TickJob(int ticks, std::function<void()> work)
    : every(ticks)
    , work(std::move(work))
{}

void TickJob::start()
{
    if (!ticking)
        ticking = connect(TimerUtil::timer(), &QTimer::timeout, this, &TickJob::tick);
}

void TickJob::stop() { disconnect(std::exchange(ticking, {})); }

void TickJob::tick()
{
    if (++count < every)
        return;
    count = 0;
    guarded(work);
}
