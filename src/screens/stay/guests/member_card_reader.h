#pragma once

#include "app/window/device_button.h"
#include "hotel/member/member.h"

// Reads the card that a member hands over.
class MemberCardReader : public DeviceButton
{
    Q_OBJECT

public:
    MemberCardReader();
    // Looks whether the reader is there; a card that lies on it stays unread.
    void open(QObject *owner);

Q_SIGNALS:
    void cardRead(const MemberWithCardDto &member);

private:
    void answered(const DeviceReply &reply);
    void take(const QString &text);
    void findMember(const QString &cardNo);

    bool isLooking = false;
    Latest latest;
};
