#include "hotel/message/message.h"

#include "moc_message.cpp"

RECORDS(AsyncMessage, AlarmClock, MessageLocator, Alerts)

void AlarmClock::updateRoomNumber(const QString &guest)
{
    const auto previousRoom = body.section(u' ', 0, 0), rmno = guest.section(u' ', 0, 0);
    if (!rmno.isEmpty() && rmno != guest && body.startsWith(previousRoom + guest.mid(rmno.size())))
        body.replace(0, previousRoom.size(), rmno);
}
