#include "hotel/message/message.h"

#include "moc_message.cpp"

RECORDS(AsyncMessage, AlarmClock, MessageLocator, Alerts)

void AlarmClock::updateRoomNumber(const QString &roomAndName)
{
    // `body` also begins with a room and a name, such as "301 Smith".
    const auto previousRoom = body.section(u' ', 0, 0), currentRoom = roomAndName.section(u' ', 0, 0);
    const auto blankAndName = roomAndName.mid(currentRoom.size());
    const bool isGuestKnown = !currentRoom.isEmpty() && !blankAndName.isEmpty();
    if (isGuestKnown && body.startsWith(previousRoom + blankAndName))
        body.replace(0, previousRoom.size(), currentRoom);
}
