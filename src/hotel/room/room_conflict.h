#pragma once

#include "hotel/room/room.h"

struct FMasterDto;
struct MasterBase;
struct StayTime;

// Why a room can't be had for these days: there is none with the number, it is closed, somebody is in it, or it is kept
// for an arrival. Empty when it can. Whose stay it is, and who has the room with them already, is no reason.
QString roomConflict(const QString &rmno, const RoomToopTip &room, const StayTime &wanted, const FMasterDto &stay);

// The times for which a save gives a stay its room, and it hadn't it before: all of it in another room, else what is
// earlier or later than it was.
QList<StayTime> addedPeriods(const MasterBase &stay, const MasterBase &now);
// Why it can't have the room in these.
QString roomConflict(const RoomToopTip &room, const FMasterDto &stay, const FMasterDto &now);
