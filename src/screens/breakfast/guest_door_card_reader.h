#pragma once

#include "device/device_channel.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/housekeeping/meal_check.h"

#include <QDeadlineTimer>
#include <QTimer>

// Reads guests' door cards and finds their rooms, once per click or continuously. The encoder is the device that reads
// the cards. A card that stays on the encoder counts as only one guest.
class GuestDoorCardReader : public QObject
{
    Q_OBJECT

public:
    // Doesn't read the next card while `isBusy` returns true.
    GuestDoorCardReader(QObject *parent, std::function<bool()> isBusy);

    // The connection ends when `callbackOwner` is destroyed.
    void connectEncoder(QObject *callbackOwner);
    void readCard();
    void startContinuousReading(std::chrono::milliseconds interval);
    void stopReading();
    bool isReadingContinuously() const { return continuousReadingTimer.isActive(); }

Q_SIGNALS:
    // `accnt` is the guest's stay. It is empty for cards that only identify the lock of a room.
    void guestIdentified(const QString &rmno, const QString &accnt);
    // Emitted if a card is unreadable or opens no room of this hotel.
    void cardRejected(const QString &reason);
    // Emitted in continuous mode if there is no readable card on the encoder.
    void noCardFound();
    void statusChanged(const QString &text);

private:
    void allowNextReading() { replyDeadline = {}; } // an empty deadline has expired
    void handleConnectionFailure(const QString &error);
    void handleCardReply(const DeviceReply &reply);
    void handleUnreadableCard(const DeviceReply &reply);
    void fetchRoomOfCard(const DeviceReply &reply);
    void reportRoomOfLock(const std::optional<DoorcardMap> &lock);
    void useReadingIntervalOfHotel();
    void reportGuestOrRejectCard(const QString &rmno, const QString &accnt);

    QPointer<QObject> callbackOwner;
    DeviceChannel *encoder = nullptr; // deleted together with the owner
    CardChangeDetector cardChangeDetector;
    QTimer continuousReadingTimer;
    QDeadlineTimer replyDeadline; // the next card is read only after a reply or this deadline
    bool isReplyExpected = false; // if not, a reply is ignored, but still allows the next reading
};
