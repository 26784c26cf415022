#pragma once

#include "app/actions.h"
#include "hotel/reservation/rooms.h"

// What can be done with the rooms of a reservation.
const QList<Action<ChosenRooms>> &roomActions();
