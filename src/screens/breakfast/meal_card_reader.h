#pragma once

#include "device/device_channel.h"
#include "hotel/housekeeping/meal_check.h"

#include <QDeadlineTimer>
#include <QTimer>

// Reads the door cards of guests, one at a press or all that are laid down, and finds the rooms that they open. A card
// that stays on the encoder is one guest.
class MealCardReader : public QObject
{
    Q_OBJECT

public:
    // Waits with the next card while somebody is served.
    MealCardReader(QObject *parent, std::function<bool()> isBusy);

    // Has the encoder for as long as the owner lives.
    void connectEncoder(QObject *owner);
    void readCard();
    void startContinuousReading(int seconds);
    void stop();
    bool isReadingContinuously() const { return readTimer.isActive(); }

    // Of the pause between two cards.
    static inline std::chrono::milliseconds secondDuration{1000};

Q_SIGNALS:
    // The account is known where the card has a number of its own.
    void guestIdentified(const QString &rmno, const QString &accnt);
    // A card that opens no room here, or none at all.
    void cardRejected(const QString &text);
    // While all are read, there was none, or none that can be.
    void noCardFound();
    // What the encoder is doing.
    void statusChanged(const QString &text);

private:
    void handleReply(const DeviceReply &reply);
    void findRoom(const DeviceReply &reply);
    void reportRoom(const QString &rmno, const QString &accnt);

    QPointer<QObject> owner;
    DeviceChannel *encoder = nullptr; // the owner's
    CardChangeDetector cardChangeDetector;
    QTimer readTimer;
    QDeadlineTimer replyDeadline; // of the card that is being read
    bool isReplyExpected = false; // its reply
};
