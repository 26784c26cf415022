// How long each screen takes to open, or those that are named: the first time makes it.
#include "desk.h"

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    Desk desk(argc, argv);
    const auto opening = [&](const QString &key) {
        const double time = milliseconds([&](auto done) {
            Views::openClient(key);
            desk.view->grab();
            done();
        });
        Views::openClient(StaticConst::CLIENT_HOME);
        return time;
    };
    printf("%-28s %10s %10s\n", "", "first", "again");
    const auto named = desk.app.arguments().mid(1);
    for (const auto &screen : screens())
        if (screen.make && screen.key != StaticConst::CLIENT_HOME && (named.isEmpty() || named.contains(screen.key))) {
            const double first = opening(screen.key);
            printf("%-28s %7.1f ms %7.1f ms\n", qPrintable(screen.key), first, opening(screen.key));
        }
}
