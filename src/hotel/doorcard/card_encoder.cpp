#include "hotel/doorcard/card_encoder.h"

#include "base/text/language.h"
#include "device/device_request.h"

void CardEncoder::setBusy(bool on)
{
    busy = on;
    Q_EMIT busyChanged();
}

void CardEncoder::send(const DeviceCommand &command, EncoderLink link, ReplyHandler answered, ReplyHandler late)
{
    if (busy) {
        answered(EncoderReply::noReply(Language::text("encoder_busy")));
        return;
    }
    setBusy(true);
    // Let go with the answer, as it may hold what waits for it.
    const auto waiting = std::make_shared<ReplyHandler>(std::move(answered));
    const auto tell = [=, this](const EncoderReply &reply) {
        if (*waiting) {
            setBusy(false);
            std::exchange(*waiting, {})(reply);
        } else if (late && reply.hasReply) {
            late(reply);
        }
    };
    static const QStringList writing{"10", "40"};
    const auto silent = [=, writes = writing.contains(command.fields.value(0))] {
        auto nothing = EncoderReply::noReply(Language::text(writes ? "encoder_silent" : "encoder_no_answer"));
        nothing.isOutcomeUnknown = writes;
        tell(nothing);
    };
    const DeviceRequest errand{
        .command = command,
        .replyHandler = [=](const DeviceReply &reply) { tell(EncoderReply::parse(reply.text, link)); },
        .errorHandler = [=](const QString &error) { tell(EncoderReply::noReply(error)); },
        .timeout = replyTimeout,
        .timeoutHandler = silent,
        .connectionLossHandler = silent,
        .fixedAddress = link == EncoderLink::Direct ? directAddress : std::nullopt,
    };
    // The user has been told what is wrong with it.
    if (!errand.send(this))
        tell(EncoderReply::noReply({}));
}
