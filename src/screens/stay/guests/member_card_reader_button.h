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

    // The form sets this token after a click, to delay a save until the card's holder is known. Released after a few
    // seconds if the reader doesn't reply.
    std::shared_ptr<void> saveDelayToken;

Q_SIGNALS:
    void cardRead(const MemberWithCardDto &member);

private:
    void handleReply(const DeviceReply &reply);
    // The format of `cardData` depends on the hotel's card provider, which is fetched first.
    void fetchProviderAndParseCard(const QString &cardData, const std::shared_ptr<void> &delayToken);
    void parseCardAndFetchMember(const QString &provider, const QString &cardData,
                                 const std::shared_ptr<void> &delayToken);
    void fetchMemberByCardNo(const QString &cardNo, const std::shared_ptr<void> &delayToken);

    StaleReplyFilter latestMemberQuery; // ignores the member of an earlier card
};
