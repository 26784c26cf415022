#pragma once

#include "base/timer.h"
#include "hotel/message/workstation_messages.h"

// The hotel's way into the running program. Every so many seconds it asks for news: messages for the user, code tables
// that changed, settings that another workstation offers. Nothing of it keeps anybody from typing.
class NotificationUtil : public QObject
{
    Q_OBJECT

public:
    static NotificationUtil &getInstance();

    // By the hotel's option; without one it asks once.
    void start();
    void stop();
    void poll();
    // Ticks between two questions; none for what is no number of seconds.
    static std::optional<int> parsePollTicks(const QString &seconds);

Q_SIGNALS:
    void settingOffered(const AsyncMessageUtil::Setting &setting, const QString &workStation);
    // Others who watch the hotel ask now too.
    void polled();

private:
    NotificationUtil();
    void processMessages(const QList<AsyncMessage> &messages);

    PeriodicTask job;
    bool isPolling = false;
};
