#pragma once

#include "hotel/room/room.h"

struct FMasterDto;
struct StayTime;

// Why a room can't be had for these days: there is none with the number, it is closed, somebody is in it, or it is kept
// for an arrival. Empty when it can. Whose stay it is, with who shares the room, is no reason.
QString roomFault(const QString &rmno, const RoomToopTip &room, const StayTime &days, const FMasterDto &stay);
