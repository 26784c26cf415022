#include "device/errand.h"

bool DeviceErrand::begin(QObject *owner) const
{
    auto *errand = new QObject(owner);
    const auto isOver = std::make_shared<bool>(false), hasLeft = std::make_shared<bool>(false);
    const auto end = [=] {
        errand->deleteLater();
        return !std::exchange(*isOver, true);
    };
    auto *channel = new DeviceChannel(
        command.channel, errand,
        [=, answered = answered](const DeviceReply &reply) {
            if (end())
                answered(reply);
        },
        [=, failed = failed, lost = lost](const QString &error) {
            if (!end())
                return;
            if (*hasLeft && lost)
                lost();
            else if (failed)
                failed(error);
        },
        place);
    channel->keepApart();
    const auto sent = [=, patience = patience, silent = silent] {
        *hasLeft = true;
        QTimer::singleShot(patience, errand, [=] {
            QTimer::singleShot(latePatience, errand, &QObject::deleteLater);
            if (!*isOver && silent)
                silent();
        });
    };
    if (channel->send(command, sent))
        return true;
    end();
    return false;
}
