#pragma once

#include <QCoreApplication>
#include <QElapsedTimer>
#include <cstdio>
#include <functional>

// Returns how long the work takes, including the painting that it causes.
inline double measureMilliseconds(const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    QCoreApplication::processEvents();
    return double(timer.nsecsElapsed()) / 1e6;
}

inline void printDuration(const char *label, double duration) { printf("%-36s %7.1f ms\n", label, duration); }
