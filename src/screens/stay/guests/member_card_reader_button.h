#pragma once

#include "app/window/device_status_button.h"
#include "hotel/member/member.h"

class MemberCardReaderButton : public DeviceStatusButton
{
    Q_OBJECT

public:
    MemberCardReaderButton();
    // Checks whether the reader is connected. Ignores a card that is already on it.
    void connectReader(QObject *owner);

    std::shared_ptr<void> saveDelayToken; // delays a save until the card's holder is known

Q_SIGNALS:
    void cardRead(const MemberWithCardDto &member);

private:
    void handleReply(const DeviceReply &reply);
    void parseCardAndFetchMember(const QString &text, const std::shared_ptr<void> &hold);
    void fetchMemberByCardNo(const QString &cardNo, const std::shared_ptr<void> &hold);

    bool isProbingReader = false;
    StaleReplyFilter latestMemberQuery;
};
