#include "hotel/doorcard/card_encoder.h"

#include "base/text/language.h"
#include "device/commands.h"
#include "device/device_request.h"

void CardEncoder::setBusy(bool on)
{
    isCommandPending = on;
    Q_EMIT busyChanged();
}

void CardEncoder::sendCommand(const DeviceCommand &command, EncoderLink link, ReplyHandler answered, ReplyHandler late)
{
    if (isCommandPending) {
        answered(EncoderReply::noReply(Language::text("encoder_busy")));
        return;
    }
    setBusy(true);
    // The handler is deleted after its first call, because it may own objects that have to be released then, such as
    // the token of the current operation.
    const auto pendingHandler = std::make_shared<ReplyHandler>(std::move(answered));
    // Passes the first reply, or the timeout, to `answered`. Passes a reply after the timeout to `late`.
    const auto deliver = [=, this](const EncoderReply &reply) {
        const bool isFirstReply = bool(*pendingHandler);
        if (isFirstReply) {
            setBusy(false);
            const auto handler = std::exchange(*pendingHandler, {});
            handler(reply);
        } else if (late && reply.hasReply) {
            late(reply);
        }
    };
    const auto operation = command.fields.value(0); // a DoorCardOperation
    const bool isWriteCommand =
        operation == DoorCardOperation::Write || operation == DoorCardOperation::WriteAndReportOverwritten;
    const auto handleMissingReply = [=] {
        // "encoder_silent" tells the user that the card may have been written.
        auto missingReply =
            EncoderReply::noReply(Language::text(isWriteCommand ? "encoder_silent" : "encoder_no_answer"));
        missingReply.isOutcomeUnknown = isWriteCommand;
        deliver(missingReply);
    };
    const DeviceRequest request{
        .command = command,
        .replyHandler = [=](const DeviceReply &reply) { deliver(EncoderReply::parse(reply.text, link)); },
        .connectionFailureHandler = [=](const QString &error) { deliver(EncoderReply::noReply(error)); },
        .timeout = replyTimeout,
        .timeoutHandler = handleMissingReply,
        .connectionLossHandler = handleMissingReply,
        .directDeviceAddress = link == EncoderLink::WithoutGateway ? directConnectionAddress : std::nullopt,
    };
    // If the command can't be sent, the user has already got an error message, so this reply contains none.
    if (!request.send(this))
        deliver(EncoderReply::noReply({}));
}
