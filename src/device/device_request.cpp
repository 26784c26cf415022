#include "device/device_request.h"

bool DeviceRequest::send(QObject *owner) const
{
    auto *context = new QObject(owner);
    const auto isFinished = std::make_shared<bool>(false), isSent = std::make_shared<bool>(false);
    // Returns false if the request was already finished.
    const auto finish = [=] {
        context->deleteLater();
        return !std::exchange(*isFinished, true);
    };
    auto *channel = new DeviceChannel(
        command.channel, context,
        [=, answered = replyHandler](const DeviceReply &reply) {
            if (finish())
                answered(reply);
        },
        [=, failed = connectionFailureHandler, lost = connectionLossHandler](const QString &error) {
            if (!finish())
                return;
            if (*isSent && lost)
                lost();
            else if (failed)
                failed(error);
        },
        directDeviceAddress);
    channel->stopReceivingUnsolicitedReplies();
    const auto sent = [=, delay = timeout, timedOut = timeoutHandler] {
        *isSent = true;
        QTimer::singleShot(delay, context, [=] {
            QTimer::singleShot(lateReplyWaitTime, context, &QObject::deleteLater);
            if (!*isFinished && timedOut)
                timedOut();
        });
    };
    if (channel->send(command, sent))
        return true;
    finish();
    return false;
}
