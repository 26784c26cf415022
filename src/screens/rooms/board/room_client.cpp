#include "screens/rooms/board/room_client.h"

#include "screens/rooms/board/room_status_view.h"
#include "ui/forms/layout.h"

RoomClient::RoomClient()
    : board(new RoomStatusView)
{
    setRefreshEnable(true);
    Column{noMargin, {board, 1}}.attachTo(this);
}

void RoomClient::refresh() { board->refresh(); }

QString RoomClient::memberSearchPurpose() const
{
    return board->isQuickCheckInOpen() ? QStringLiteral("use") : QStringLiteral("list");
}
