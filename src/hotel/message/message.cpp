#include "hotel/message/message.h"

#include "moc_message.cpp"

RECORDS(AsyncMessage, AlarmClock, MessageLocator, Alerts)

void AlarmClock::updateRoomNumber(const QString &guest)
{
    // `body` and `guest` begin with a room and a name, such as "301 Smith".
    const auto previousRoom = body.section(u' ', 0, 0), currentRoom = guest.section(u' ', 0, 0);
    const auto nameAfterBlank = guest.mid(currentRoom.size());
    const bool isGuestKnown = !currentRoom.isEmpty() && !nameAfterBlank.isEmpty();
    if (isGuestKnown && body.startsWith(previousRoom + nameAfterBlank))
        body.replace(0, previousRoom.size(), currentRoom);
}
