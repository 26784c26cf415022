#include "hotel/doorcard/card_encoder.h"

#include "base/text/language.h"
#include "device/errand.h"

void CardEncoder::setWorking(bool on)
{
    works = on;
    Q_EMIT workingChanged();
}

void CardEncoder::send(const DeviceCommand &command, EncoderLink link, Answered answered, Answered late)
{
    if (works) {
        answered(CardReply::noAnswer(Language::text("encoder_busy")));
        return;
    }
    setWorking(true);
    // Let go with the answer, as it may hold what waits for it.
    const auto waiting = std::make_shared<Answered>(std::move(answered));
    const auto tell = [=, this](const CardReply &reply) {
        if (*waiting) {
            setWorking(false);
            std::exchange(*waiting, {})(reply);
        } else if (late && reply.isAnswered) {
            late(reply);
        }
    };
    static const QStringList writing{"10", "40"};
    const auto silent = [=, writes = writing.contains(command.fields.value(0))] {
        auto nothing = CardReply::noAnswer(Language::text(writes ? "encoder_silent" : "encoder_no_answer"));
        nothing.isInDoubt = writes;
        tell(nothing);
    };
    const DeviceErrand errand{
        .command = command,
        .answered = [=](const DeviceReply &reply) { tell(CardReply::of(reply.text, link)); },
        .failed = [=](const QString &error) { tell(CardReply::noAnswer(error)); },
        .patience = patience,
        .silent = silent,
        .lost = silent,
        .place = link == EncoderLink::Direct ? place : std::nullopt,
    };
    // The user has been told what is wrong with it.
    if (!errand.begin(this))
        tell(CardReply::noAnswer({}));
}
