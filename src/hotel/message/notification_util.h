#pragma once

#include "base/timer.h"
#include "hotel/message/workstation_messages.h"

// Asks the server regularly for new messages, for changed code tables, and for settings that another workstation has
// sent.
class NotificationUtil : public QObject
{
    Q_OBJECT

public:
    static NotificationUtil &getInstance();

    // Starts polling. The interval is a setting of the hotel. If it isn't set, the server is asked only once.
    void start();
    void stop();
    void pollServer();
    // Converts the interval from the hotel's settings to ticks of the timer. Returns nothing if it isn't valid.
    static std::optional<int> pollSecondsToTicks(const QString &seconds);

Q_SIGNALS:
    void sharedSettingReceived(const AsyncMessageUtil::SharedSetting &setting, const QString &workStation);
    // Emitted with each request, so that other objects can send their own requests at the same interval.
    void pollRequestSent();

private:
    NotificationUtil();
    void processMessages(const QList<AsyncMessage> &messages);

    PeriodicTask pollTask;
    bool isPollReplyPending = false;
};
