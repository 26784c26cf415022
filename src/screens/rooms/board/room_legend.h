#pragma once

#include "hotel/room/room.h"
#include "ui/panels/callout_panel.h"

// A legend for the colours, letters and marks on the room board.
class SubListRoomHelp : public CalloutPanel
{
    Q_OBJECT

public:
    explicit SubListRoomHelp(const RoomStaClass &style);
};
