#include "hotel/doorcard/card_encoder.h"

#include "base/text/language.h"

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
    // A connection of its own for each command, so that no answer is taken for another one's.
    auto *errand = new QObject(this);
    // Let go with the answer, as it may hold what waits for it.
    const auto waiting = std::make_shared<Answered>(std::move(answered));
    const auto answer = [=, this](const CardReply &reply) {
        setWorking(false);
        std::exchange(*waiting, {})(reply);
    };
    const auto end = [=](const CardReply &reply) {
        errand->deleteLater();
        if (*waiting)
            answer(reply);
        else if (late && reply.isAnswered)
            late(reply);
    };
    auto *channel = new DeviceChannel(
        command.channel, errand, [=](const DeviceReply &reply) { end(CardReply::of(reply.text, link)); },
        [=](const QString &error) { end(CardReply::noAnswer(error)); },
        link == EncoderLink::Direct ? place : std::nullopt);
    const auto sent = [=] {
        QTimer::singleShot(patience, errand, [=] {
            if (!*waiting)
                return;
            QTimer::singleShot(latePatience, errand, &QObject::deleteLater);
            answer(CardReply::noAnswer(Language::text("encoder_silent")));
        });
    };
    // The user has been told what is wrong with it.
    if (!channel->send(command, sent))
        end(CardReply::noAnswer({}));
}
