// Measures the processor time that each screen takes to open, for the first and the second time. If the arguments
// contain names of screens, measures only these.
#include "benchmark_window.h"

#include <QTest>
#include <ctime>

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    BenchmarkWindow desk(argc, argv);
    const auto measureOpening = [&](const QString &key) {
        const auto begin = std::clock();
        runUntilDone([&](auto done) {
            Views::openClient(key);
            desk.view->grab();
            done();
        });
        const double time = 1000. * double(std::clock() - begin) / CLOCKS_PER_SEC;
        Views::openClient(StaticConst::CLIENT_HOME);
        return time;
    };
    QTest::qWait(3000); // excludes requests that the home screen still has pending
    printf("%-28s %10s %10s\n", "", "first", "again");
    const auto selectedScreens = desk.app.arguments().mid(1);
    for (const auto &screen : allScreenDefinitions()) {
        const bool isSelected = selectedScreens.isEmpty() || selectedScreens.contains(screen.key);
        if (!screen.create || screen.key == StaticConst::CLIENT_HOME || !isSelected)
            continue;
        const double first = measureOpening(screen.key);
        printf("%-28s %7.1f ms %7.1f ms\n", qPrintable(screen.key), first, measureOpening(screen.key));
    }
}
