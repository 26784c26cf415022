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
        [this](const QString &error) { handleConnectionFailure(error); });
}

void GuestDoorCardReader::readCard()
{
    isReplyExpected = true;
    replyDeadline.setRemainingTime(readTimeout);
    encoder->send(IntSocketUtil::doorCard(DoorCardOperation::Read));
}

void GuestDoorCardReader::startContinuousReading(std::chrono::milliseconds interval)
{
    continuousReadingTimer.start(interval);
}

void GuestDoorCardReader::stopReading()
{
    continuousReadingTimer.stop();
    isReplyExpected = false; // otherwise a late reply about a card on the encoder would count as another guest
    Q_EMIT statusChanged({});
}

void GuestDoorCardReader::handleConnectionFailure(const QString &error)
{
    allowNextReading();
    Q_EMIT statusChanged(error);
    if (!isReadingContinuously())
        Q_EMIT cardRejected(error);
}

void GuestDoorCardReader::handleCardReply(const DeviceReply &reply)
{
    allowNextReading();
    if (!isReplyExpected) // for example, the user has stopped the reading meanwhile
        return;
    isReplyExpected = false;
    if (!reply.isSuccess())
        return handleUnreadableCard(reply);
    Q_EMIT statusChanged({});
    const bool isNewCard = cardChangeDetector.detectNewCard(reply.text);
    if (isNewCard || !isReadingContinuously())
        fetchRoomOfCard(reply);
}

void GuestDoorCardReader::handleUnreadableCard(const DeviceReply &reply)
{
    cardChangeDetector.reset();
    if (!isReadingContinuously()) {
        Q_EMIT cardRejected(Language::text("read_doorcard_failed"));
        return;
    }
    const auto errorOfEncoder = reply.text.section(u'|', -1);
    Q_EMIT statusChanged(Language::text("meal_card_wanted") + "  " + errorOfEncoder);
    Q_EMIT noCardFound();
}

// The reply is, for example, "206|SUCCESS|20|0808". The kinds "20", "21" and "22" mean that 0808 is the number of a
// lock, and "23" that it is the number of a card.
void GuestDoorCardReader::fetchRoomOfCard(const DeviceReply &reply)
{
    const Callback<Fault> rejectCard{callbackOwner,
                                     [this](const Fault &) { Q_EMIT cardRejected(unknownDoorCardText()); }};
    const IgnoreFailuresScope backgroundCallScope; // `rejectCard` is called nevertheless
    const auto kind = reply.field(2), number = reply.field(3);
    const bool isLockNumber = kind == u"20" || kind == u"21" || kind == u"22";
    const bool isCardNumber = kind == u"23";
    if (isLockNumber) {
        const auto reportRoom = [this](const std::optional<DoorcardMap> &lock) { reportRoomOfLock(lock); };
        readDoorcardMapbyLockNo(number, {callbackOwner, reportRoom}, rejectCard);
    } else if (isCardNumber) {
        const auto reportGuestOfLogEntry = [this](const std::optional<DoorcardLog> &found) {
            const auto entry = found.value_or(DoorcardLog());
            reportGuestOrRejectCard(entry.rmno, entry.accnt);
        };
        fingLastDoorCardLogByCardno(number, {callbackOwner, reportGuestOfLogEntry}, rejectCard);
    } else {
        Q_EMIT cardRejected(Language::text(kind.isEmpty() ? "interface_no_data" : "instruct_error"));
    }
}

void GuestDoorCardReader::reportRoomOfLock(const std::optional<DoorcardMap> &lock)
{
    const QString unknownStay;
    reportGuestOrRejectCard(lock ? lock->rmno : QString(), unknownStay);
    if (lock)
        useReadingIntervalOfHotel();
}

// After the first card, the hotel's interval replaces the one that the user has chosen, unless the hotel has none.
void GuestDoorCardReader::useReadingIntervalOfHotel()
{
    const std::chrono::seconds interval(optionValue("package", "auto_read_card_delay_set").toInt());
    if (interval.count() > 0 && isReadingContinuously())
        continuousReadingTimer.setInterval(interval);
}

void GuestDoorCardReader::reportGuestOrRejectCard(const QString &rmno, const QString &accnt)
{
    if (rmno.isEmpty()) {
        Q_EMIT cardRejected(unknownDoorCardText());
        return;
    }
    const bool isNewRoom = cardChangeDetector.detectNewRoom(rmno);
    // In some hotels, a second card of the same room counts as the same guest.
    const bool countsOnlyNewRooms = isReadingContinuously() && optionValue("package", "auto_read_card_model") == u"1";
    if (isNewRoom || !countsOnlyNewRooms)
        Q_EMIT guestIdentified(rmno, accnt);
}
