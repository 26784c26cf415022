#include "device/device_request.h"

bool DeviceRequest::send(QObject *owner) const
{
    auto *errand = new QObject(owner);
    const auto isOver = std::make_shared<bool>(false), hasLeft = std::make_shared<bool>(false);
    const auto end = [=] {
        errand->deleteLater();
        return !std::exchange(*isOver, true);
    };
    auto *channel = new DeviceChannel(
        command.channel, errand,
        [=, answered = replyHandler](const DeviceReply &reply) {
            if (end())
                answered(reply);
        },
        [=, failed = errorHandler, lost = connectionLossHandler](const QString &error) {
            if (!end())
                return;
            if (*hasLeft && lost)
                lost();
            else if (failed)
                failed(error);
        },
        fixedAddress);
    channel->ignoreUnsolicitedReplies();
    const auto sent = [=, patience = timeout, silent = timeoutHandler] {
        *hasLeft = true;
        QTimer::singleShot(patience, errand, [=] {
            QTimer::singleShot(lateReplyTimeout, errand, &QObject::deleteLater);
            if (!*isOver && silent)
                silent();
        });
    };
    if (channel->send(command, sent))
        return true;
    end();
    return false;
}
