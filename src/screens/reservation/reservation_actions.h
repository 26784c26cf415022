#pragma once

#include "app/records/actions.h"
#include "hotel/reservation/rooms.h"

class ShownStay;

// Actions for the rooms that the user selects in a reservation's list, such as the check-in.
const QList<Action<SelectedRooms>> &selectedRoomActions();
// Actions for the whole reservation. `postFee` opens the form that posts a charge.
QList<Action<SelectedRooms>> reservationActions(ShownStay &stay, const std::function<void()> &postFee);
