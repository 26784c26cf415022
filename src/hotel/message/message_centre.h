#pragma once

#include "base/reply.h"

#include <QVariant>

// What the hotel's staff has to deal with, and what it has dealt with: messages between users, reminders of a stay such
// as wake-up calls, and messages left for guests. A row is an AsyncMessage, an AlarmClock or, for a guest's message, a
// map with the same fields.
class MessageCentre : public QObject
{
    Q_OBJECT

public:
    static MessageCentre &getInstance();

    const QVariantList &pending() const { return open; }
    const QVariantList &done() const { return closed; }

    // Asks the hotel again, unseen by the user.
    void refresh();
    void handle(const QVariantList &rows);
    // Deletes what was dealt with, for everybody.
    void clear();

Q_SIGNALS:
    void changed();

private:
    QVariantList open, closed;
    Latest latest;
};
