#pragma once

#include "base/callback.h"

#include <QVariant>

// What the hotel's staff has to deal with, and what it has dealt with: messages between users, reminders of a stay such
// as wake-up calls, and messages left for guests. A row is an AsyncMessage, an AlarmClock or, for a guest's message, a
// map with the same fields.
class MessageCentre : public QObject
{
    Q_OBJECT

public:
    static MessageCentre &getInstance();

    const QVariantList &pending() const { return pendingRows; }
    const QVariantList &done() const { return doneRows; }
    // Whether the hotel answered all that was asked last; what it didn't is shown as it was before.
    bool isComplete() const { return complete; }

    // Asks the hotel again, unseen by the user.
    void refresh();
    // With the login whose messages these are.
    void reset();
    void markHandled(const QVariantList &rows);
    // Deletes what was dealt with; of reminders and guests' messages, for everybody.
    void clear();

Q_SIGNALS:
    void changed();

private:
    void addMessages();

    QVariantList pendingRows, doneRows;
    QList<QVariantList> serverRows;
    QPointer<QObject> login; // that they are of
    bool complete = true;
    StaleReplyFilter latest, alarms;
};
