#pragma once

#include "hotel/room/room.h"

struct FMasterDto;
struct MasterBase;
struct StayPeriod;

// Returns an error text if the room isn't available at this time, because it is closed, occupied, reserved or doesn't
// exist. Otherwise returns an empty string. `room` contains the stays and closures of the room. `stay` itself and the
// guests who already share the room with it are no conflict.
QString roomConflictError(const QString &rmno, const RoomToopTip &room, const StayPeriod &wanted,
                          const FMasterDto &stay);

// Returns the periods for which the changed stay needs its room in addition to `current`, the version on the server. If
// the room was changed, that is the whole stay. If only the dates were changed, it is the extension.
QList<StayPeriod> newlyNeededRoomPeriods(const MasterBase &stay, const MasterBase &current);
// Returns an error text if the room isn't available for a changed stay. Only its newlyNeededRoomPeriods() are compared
// with the other stays in the room.
QString roomConflictError(const RoomToopTip &room, const FMasterDto &stay, const FMasterDto &current);
