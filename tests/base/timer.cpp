#include "base/timer.h"

#include <QTest>

class TimerTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void taskRunsAtItsInterval()
    {
        int done = 0;
        PeriodicTask job(3, [&] { ++done; });
        for (int i = 0; i < 7; ++i)
            job.tick();
        QCOMPARE(done, 2);
        job.setInterval(2);
        job.tick();
        QCOMPARE(done, 3);
    }

    void ticksOnceWhileStarted()
    {
        int done = 0, alone = 0;
        PeriodicTask job(1, [&] { ++done; });
        auto gone = std::make_unique<PeriodicTask>(1, [&] { ++alone; });
        job.start();
        job.start();
        gone->start();
        gone.reset();
        TimerUtil::timer()->setInterval(1);
        TimerUtil::timer()->start();
        QTRY_VERIFY(done > 0);
        TimerUtil::timer()->stop();
        const int before = done;
        QMetaObject::invokeMethod(TimerUtil::timer(), "timeout");
        QCOMPARE(done, before + 1);
        job.stop();
        QMetaObject::invokeMethod(TimerUtil::timer(), "timeout");
        QCOMPARE(done, before + 1);
        QCOMPARE(alone, 0);
    }
};

QTEST_GUILESS_MAIN(TimerTest)
#include "timer.moc"
