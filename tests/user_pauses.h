#pragma once

#include <QTest>
#include <chrono>
#include <optional>
#include <sys/syscall.h>
#include <unistd.h>

// Replaces the clock with which the program measures the user's pauses. A test can then skip a pause, and a slow
// computer can't cause one. Other threads keep the real time, such as the one that ends a test after its timeout.
static thread_local std::chrono::seconds skippedTime{};
static thread_local std::optional<timespec> stoppedTime;
extern "C" int clock_gettime(clockid_t clock, timespec *time) noexcept
{
    if (clock == CLOCK_MONOTONIC && stoppedTime) {
        *time = *stoppedTime;
        return 0;
    }
    const auto result = int(syscall(SYS_clock_gettime, clock, time));
    time->tv_sec += clock == CLOCK_MONOTONIC ? skippedTime.count() : 0;
    return result;
}

// While this object exists, the user types without any pause. The test can't wait for anything meanwhile.
class StoppedClock
{
public:
    StoppedClock()
    {
        timespec now;
        clock_gettime(CLOCK_MONOTONIC, &now);
        stoppedTime = now;
    }
    ~StoppedClock() { stoppedTime.reset(); }
    Q_DISABLE_COPY_MOVE(StoppedClock)
};

// Simulates that a slow computer is still busy with its last task for this time.
inline void delayProgram(std::chrono::milliseconds duration)
{
    skippedTime += std::chrono::ceil<std::chrono::seconds>(duration);
}

// Simulates that the user does nothing for this time.
inline void pauseAsUser(std::chrono::milliseconds duration)
{
    QTest::qWait(20); // the pause begins when the program has shown its latest content
    delayProgram(duration);
    QTest::lastMouseTimestamp += int(duration.count());
    QTest::qWait(20);
}
