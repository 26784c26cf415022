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

    std::shared_ptr<void> due; // goes when it is known whose card it is

Q_SIGNALS:
    void cardRead(const MemberWithCardDto &member);

private:
    void answered(const DeviceReply &reply);
    void take(const QString &text, const std::shared_ptr<void> &due);
    void findMember(const QString &cardNo, const std::shared_ptr<void> &due);

    bool isLooking = false;
    Latest latest;
};
