#pragma once

#include "base/callback.h"

#include <QVariant>

struct AlarmClock;
struct AsyncMessage;
struct Fault;

// All messages for the user, both open and done. There are three kinds: messages from other users, reminders such as a
// guest's wake-up call, and messages that have to be passed on to guests. The rows are of the type AsyncMessage,
// AlarmClock, or, for messages to guests, a map with the same fields.
class MessageCentre : public QObject
{
    Q_OBJECT

public:
    static MessageCentre &getInstance();

    const QVariantList &pendingMessages() const { return pendingRows; }
    const QVariantList &doneMessages() const { return doneRows; }
    // Whether the last fetchMessages() has fetched all kinds of messages. If the request for one kind fails, its rows
    // from the previous refresh are kept.
    bool hasFetchedAllMessageKinds() const { return hasFetchedAllKinds; }

    void fetchMessages();
    // Removes all rows. To be called after a logout.
    void clearCachedMessages();
    void markMessagesAsDone(const QVariantList &rows);
    // Deletes all messages that are done. Reminders and messages to guests are also deleted for all other users.
    void deleteDoneMessages();

Q_SIGNALS:
    void messagesChanged();

private:
    struct FetchedMessages;
    void showFetchedMessages(const FetchedMessages &fetched, QObject *currentLogin);
    void addMessagesFromLocalDatabase();
    void markReminderAsDone(const AlarmClock &reminder);
    void markUserMessageAsDone(const AsyncMessage &message);
    void refreshAndReportFailure(const Fault &fault);

    QVariantList pendingRows, doneRows;
    QList<QVariantList> messagesBySource; // the latest reply to each of the requests that fetchMessages() sends
    QPointer<QObject> login;              // the login that the rows belong to
    bool hasFetchedAllKinds = true;
    // Drop the replies to earlier requests.
    StaleReplyFilter latestRefreshRequest, latestAlarmRequest;
};
