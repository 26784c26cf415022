#pragma once

#include "app/actions.h"
#include "hotel/reservation/rooms.h"

// What can be done with the rooms of a reservation, and with the whole of it.
const QList<Action<ChosenRooms>> &roomActions();
const QList<Action<ChosenRooms>> &reservationActions();
