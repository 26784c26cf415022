#pragma once

#include "hotel/room/room.h"
#include "ui/panels/callout_panel.h"

// What the colours, letters and marks of the board stand for.
class SubListRoomHelp : public CalloutPanel
{
    Q_OBJECT

public:
    explicit SubListRoomHelp(const RoomStaClass &look);
};
