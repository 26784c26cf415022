// Measures the processor time of polling for new messages, including the time that the practice hotel takes to reply.
#include "benchmark_window.h"

#include "hotel/message/message_centre.h"
#include "hotel/message/notification_util.h"

#include <ctime>

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    BenchmarkWindow desk(argc, argv);
    constexpr int rounds = 50;
    std::clock_t begin = 0;
    // The first poll fetches all news and isn't measured.
    for (int round = 0; round <= rounds; ++round) {
        if (round == 1)
            begin = std::clock();
        runUntilDone([&](auto done) {
            QObject::connect(&MessageCentre::getInstance(), &MessageCentre::messagesChanged, &desk.owner, done,
                             Qt::SingleShotConnection);
            NotificationUtil::getInstance().pollServer();
        });
    }
    printDuration("poll for news", double(std::clock() - begin) / CLOCKS_PER_SEC * 1000 / rounds);
}
