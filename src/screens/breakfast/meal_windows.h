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

// The points of a guest's own card pay for a breakfast, and its holder agrees, or the room does where that is offered,
// too.
struct PointPayment
{
    QString cardNo;
    Num points;
    bool onRoom = false;
};
void askForPoints(const QString &rmno, const QStringList &cards, bool offersRoom, const Reply<PointPayment> &chosen,
                  const Reply<> &givenUp);
