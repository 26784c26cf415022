#include "device/device_request.h"

bool DeviceRequest::send(QObject *owner) const
{
    auto *context = new QObject(owner); // deleting this object ends the request
    const auto isFinished = std::make_shared<bool>(false), isSent = std::make_shared<bool>(false);
    const auto finish = [=] {
        *isFinished = true;
        context->deleteLater(); // also deletes the channel
    };
    const auto handleReply = [=, answered = replyHandler](const DeviceReply &reply) {
        if (*isFinished)
            return;
        finish();
        answered(reply);
    };
    const auto handleFailure = [=, failed = connectionFailureHandler,
                                lost = connectionLossHandler](const QString &error) {
        if (*isFinished)
            return;
        finish();
        if (*isSent && lost)
            lost();
        else if (failed)
            failed(error);
    };
    auto *channel = new DeviceChannel(command.channel, context, handleReply, handleFailure, directDeviceAddress);
    channel->receiveOnlyFromOwnConnection();

    const auto handleSent = [=, delay = timeout, timedOut = timeoutHandler] {
        *isSent = true;
        QTimer::singleShot(delay, context, [=] {
            // Until the context is deleted, a late reply still calls the handler.
            QTimer::singleShot(lateReplyWaitTime, context, &QObject::deleteLater);
            if (!*isFinished && timedOut)
                timedOut();
        });
    };
    const bool isAccepted = channel->send(command, handleSent);
    if (!isAccepted)
        finish();
    return isAccepted;
}
