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
    void open(QObject *owner);
    void read();
    void readAll(int seconds);
    void stop();
    bool readsAll() const { return cycle.isActive(); }

    // Of the pause between two cards.
    static inline std::chrono::milliseconds second{1000};

Q_SIGNALS:
    // The account is known where the card has a number of its own.
    void guestCame(const QString &rmno, const QString &accnt);
    // A card that opens no room here, or none at all.
    void refused(const QString &text);
    // While all are read, there was none, or none that can be.
    void nothingRead();
    // What the encoder is doing.
    void told(const QString &text);

private:
    void take(const DeviceReply &reply);
    void find(const DeviceReply &reply);
    void found(const QString &rmno, const QString &accnt);

    QPointer<QObject> owner;
    DeviceChannel *encoder = nullptr; // the owner's
    LaidCard laid;
    QTimer cycle;
    QDeadlineTimer replyDue; // of the card that is being read
    bool isWanted = false;   // its reply
};
