#include "screens/breakfast/guest_door_card_reader.h"

#include "base/text/language.h"
#include "device/commands.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/doorcard/door_card_service.h"
#include "local/options.h"
#include "remote/call_context.h"

using namespace DoorcardFacadeService;

namespace {

constexpr std::chrono::seconds readTimeout{10};

QString unknownDoorCardText() { return Language::text("read_doorcard_failed") + u'\n' + Language::text("no_room_no"); }

} // namespace

GuestDoorCardReader::GuestDoorCardReader(QObject *parent, std::function<bool()> isBusy)
    : QObject(parent)
{
    connect(&continuousReadingTimer, &QTimer::timeout, this, [this, isBusy = std::move(isBusy)] {
        if (!isBusy() && replyDeadline.hasExpired())
            readCard();
    });
}

void GuestDoorCardReader::connectEncoder(QObject *newOwner)
{
    callbackOwner = newOwner;
    encoder = new DeviceChannel(
        IntSocketUtil::DOORCARD, callbackOwner, [this](const DeviceReply &reply) { handleCardReply(reply); },
        [this](const QString &error) {
            replyDeadline = {};
            Q_EMIT statusChanged(error);
            if (!isReadingContinuously())
                Q_EMIT cardRejected(error);
        });
}

void GuestDoorCardReader::readCard()
{
    isReplyExpected = true;
    replyDeadline.setRemainingTime(readTimeout);
    encoder->send(IntSocketUtil::doorCard(DoorCardOperation::Read));
}

void GuestDoorCardReader::startContinuousReading(int seconds)
{
    continuousReadingTimer.start(seconds * readIntervalUnit);
}

void GuestDoorCardReader::stopReading()
{
    continuousReadingTimer.stop();
    isReplyExpected = false; // otherwise a late reply about a card on the encoder would count as another guest
    Q_EMIT statusChanged({});
}

void GuestDoorCardReader::handleCardReply(const DeviceReply &reply)
{
    replyDeadline = {};
    if (!isReplyExpected)
        return;
    isReplyExpected = false;
    if (reply.isSuccess()) {
        Q_EMIT statusChanged({});
        if (cardChangeDetector.isNew(reply.text) || !isReadingContinuously())
            fetchRoomOfCard(reply);
        return;
    }
    cardChangeDetector.reset();
    if (!isReadingContinuously())
        return cardRejected(Language::text("read_doorcard_failed"));
    Q_EMIT statusChanged(Language::text("meal_card_wanted") + "  " + reply.text.section(u'|', -1));
    Q_EMIT noCardFound();
}

void GuestDoorCardReader::fetchRoomOfCard(const DeviceReply &reply)
{
    const Callback<Fault> rejectCard{callbackOwner,
                                     [this](const Fault &) { Q_EMIT cardRejected(unknownDoorCardText()); }};
    const IgnoreFailuresScope backgroundCallScope;
    const auto replyCode = reply.field(2), cardOrLockNumber = reply.field(3);
    const bool containsLockNumber = replyCode == u"20" || replyCode == u"21" || replyCode == u"22";
    const bool containsCardNumber = replyCode == u"23";
    if (containsLockNumber)
        readDoorcardMapbyLockNo(cardOrLockNumber,
                                {callbackOwner,
                                 [this](const std::optional<DoorcardMap> &lock) {
                                     reportIdentifiedGuest(lock ? lock->rmno : QString(), {});
                                     // After the first card, this option replaces the interval until reading stops.
                                     const int intervalSeconds =
                                         optionValue("package", "auto_read_card_delay_set").toInt();
                                     if (lock && intervalSeconds > 0 && isReadingContinuously())
                                         continuousReadingTimer.setInterval(intervalSeconds * readIntervalUnit);
                                 }},
                                rejectCard);
    else if (containsCardNumber)
        fingLastDoorCardLogByCardno(cardOrLockNumber,
                                    {callbackOwner,
                                     [this](const std::optional<DoorcardLog> &card) {
                                         const auto lastCardLog = card.value_or(DoorcardLog());
                                         reportIdentifiedGuest(lastCardLog.rmno, lastCardLog.accnt);
                                     }},
                                    rejectCard);
    else
        Q_EMIT cardRejected(Language::text(replyCode.isEmpty() ? "interface_no_data" : "instruct_error"));
}

void GuestDoorCardReader::reportIdentifiedGuest(const QString &rmno, const QString &accnt)
{
    if (rmno.isEmpty())
        return cardRejected(unknownDoorCardText());
    // In some hotels, a second card of the same room counts as the same guest.
    const bool isNewRoom = cardChangeDetector.isNewRoom(rmno);
    const bool countsEveryCard = !isReadingContinuously() || optionValue("package", "auto_read_card_model") != u"1";
    if (isNewRoom || countsEveryCard)
        Q_EMIT guestIdentified(rmno, accnt);
}
