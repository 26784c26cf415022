#pragma once

#include "hotel/room/room.h"

struct StayTime;

// Why a room can't be had for these days: there is none with the number, it is closed, somebody is in it, or it is kept
// for an arrival. Empty when it can. The stay itself is no reason.
QString roomFault(const QString &rmno, const RoomToopTip &room, const StayTime &days, Num stay);
