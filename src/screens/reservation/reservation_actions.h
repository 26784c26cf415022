#pragma once

#include "app/records/actions.h"
#include "hotel/reservation/rooms.h"

class ShownStay;

// What can be done with the rooms of a reservation, and with the whole of it.
const QList<Action<ChosenRooms>> &roomActions();
QList<Action<ChosenRooms>> reservationActions(ShownStay &shown, const std::function<void()> &postFee);
