#pragma once

#include "hotel/housekeeping/meal_check.h"

// What this workstation's station serves. Answers it as the hotel has it then.
void editStation(const PosBfStation &station, const Reply<PosBfStation> &saved, const Reply<> &givenUp);

// How many portions are eaten of each breakfast of a room.
struct MealPortions
{
    PackageBfDetail meal;
    int portions;
};
void choosePortions(const MealCheck &check, const Reply<QList<MealPortions>> &chosen, const Reply<> &givenUp);

// A member's points pay for a breakfast, or the room does where that is offered, too.
struct PointPayment
{
    QString cardNo;
    Num points;
    bool onRoom = false;
};
void askForPoints(const QString &rmno, bool offersRoom, const Reply<PointPayment> &chosen, const Reply<> &givenUp);
