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

    std::shared_ptr<void> saveHold; // goes when it is known whose card it is

Q_SIGNALS:
    void cardRead(const MemberWithCardDto &member);

private:
    void handleReply(const DeviceReply &reply);
    void readCardText(const QString &text, const std::shared_ptr<void> &due);
    void findMember(const QString &cardNo, const std::shared_ptr<void> &due);

    bool isProbingReader = false;
    StaleReplyFilter latest;
};
