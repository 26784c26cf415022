#pragma once

#include "app/records/actions.h"
#include "hotel/reservation/rooms.h"

class ShownStay;

const QList<Action<ChosenRooms>> &roomActions();
QList<Action<ChosenRooms>> reservationActions(ShownStay &shown, const std::function<void()> &postFee);
