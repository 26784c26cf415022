#include "base/timer.h"

#include <QTest>

class TimerTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void taskRunsAtItsInterval()
    {
        int runCount = 0;
        PeriodicTask job(3, [&] { ++runCount; });
        for (int i = 0; i < 7; ++i)
            job.countSecondAndRunIfDue();
        QCOMPARE(runCount, 2);
        job.setInterval(2);
        job.countSecondAndRunIfDue();
        QCOMPARE(runCount, 3);
    }

    void taskStartedTwiceRunsOncePerTick()
    {
        int runCount = 0, runsAfterDeletion = 0;
        PeriodicTask job(1, [&] { ++runCount; });
        auto deletedTask = std::make_unique<PeriodicTask>(1, [&] { ++runsAfterDeletion; });
        job.start();
        job.start();
        deletedTask->start();
        deletedTask.reset();
        TimerUtil::timer()->setInterval(1);
        TimerUtil::timer()->start();
        QTRY_VERIFY(runCount > 0);
        TimerUtil::timer()->stop();
        const int previousCount = runCount;
        QMetaObject::invokeMethod(TimerUtil::timer(), "timeout");
        QCOMPARE(runCount, previousCount + 1);
        job.stop();
        QMetaObject::invokeMethod(TimerUtil::timer(), "timeout");
        QCOMPARE(runCount, previousCount + 1);
        QCOMPARE(runsAfterDeletion, 0);
    }
};

QTEST_GUILESS_MAIN(TimerTest)
#include "timer.moc"
