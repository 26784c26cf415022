#pragma once

#include "base/callback.h"
#include "hotel/room/room.h"

// A command that changes the state of rooms, for example to "clean" or "out of order". The user selects the command,
// then clicks on the rooms in the overview, and confirms.
struct RoomStateCommand
{
    const char *mode; // one of the constants in RoomChanges
    const char *permission;
    const char *buttonTextKey;          // text key of the button
    const char *roomListCaptionTextKey; // text key of the label before the selected rooms
    enum RequiredInput { Nothing, Housekeeper, Period, Reason, NextState } requiredInput = Nothing;
    // Returns whether the command can be used for a room. Null if it can be used for all rooms.
    bool (*isApplicableToRoom)(const RealTimeRoomSta &room) = nullptr;
};

// The values that the user enters to change the state of rooms, for example to close them. The rooms aren't included.
struct RoomStateChangeDetails
{
    QString cleanedBy{}, reason{}, remark{};
    QString stateAfterTemporaryState{}; // state of the room after its temporary state has ended
    QDate begin{}, end{};
};

namespace RoomChanges {
// Values of RoomStateCommand::mode, which only identify the command. Those with "J" end a state.
inline constexpr const char *Clean = "C", *Dirty = "D";
inline constexpr const char *StartOutOfOrder = "O", *EndOutOfOrder = "JO";
inline constexpr const char *StartOutOfService = "OS", *EndOutOfService = "JOS";
// A temporary state marks a room with a reason, such as "Kept for a VIP".
inline constexpr const char *StartTemporaryState = "TP", *EndTemporaryState = "JTP";

const QList<RoomStateCommand> &allCommands();
const RoomStateCommand *findCommand(const QString &mode);
// Returns the server's code for the kind of closure that the command StartOutOfOrder or StartOutOfService begins.
const char *closureKind(const RoomStateCommand &command);

// Changes the rooms on the server. Then calls `done` with a text for the user, which is empty if everything is fine. It
// lists the rooms that the server has refused to change, and the rooms that are now closed although they are reserved
// for a guest.
void send(const RoomStateCommand &command, const QStringList &rooms, const RoomStateChangeDetails &details,
          const Callback<QString> &done);
} // namespace RoomChanges
