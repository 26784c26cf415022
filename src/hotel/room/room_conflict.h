#pragma once

#include "hotel/room/room.h"

struct FMasterDto;
struct MasterBase;
struct StayPeriod;

// Returns an error text if the room isn't available at this time, because it is closed, occupied, reserved or doesn't
// exist. Otherwise returns an empty string. `saved` is the stay for which the room is needed, as the server has it.
// This stay and the guests who already share its room are no conflict.
QString roomConflictError(const QString &rmno, const RoomStaysAndClosures &room, const StayPeriod &wanted,
                          const FMasterDto &saved);

// Returns the periods for which the edited stay needs its room in addition to the `saved` version. If the room was
// changed, that is the whole stay. If only the dates were changed, it is the extension. Returns none for a new stay,
// whose form has already checked the room.
QList<StayPeriod> newlyNeededRoomPeriods(const MasterBase &edited, const MasterBase &saved);
// Returns an error text if the room isn't available for an edited stay. Only its newlyNeededRoomPeriods() are compared
// with the other stays in the room.
QString roomConflictError(const RoomStaysAndClosures &room, const FMasterDto &edited, const FMasterDto &saved);
