#include "screens/rooms/board/room_client.h"

#include "screens/rooms/board/room_status_view.h"
#include "ui/forms/layout.h"

RoomClient::RoomClient()
    : roomStatusView(new RoomStatusView)
{
    setRefreshButtonEnabled(true);
    Column{noMargin, {roomStatusView, 1}}.attachTo(this);
}

void RoomClient::refresh() { roomStatusView->refresh(); }

QString RoomClient::memberSearchPurpose() const
{
    const auto memberBecomesGuest = QStringLiteral("use"), memberIsOnlyShown = QStringLiteral("list");
    return roomStatusView->isQuickCheckInOpen() ? memberBecomesGuest : memberIsOnlyShown;
}
