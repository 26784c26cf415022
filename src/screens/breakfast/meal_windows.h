#pragma once

#include "hotel/housekeeping/meal_check.h"

// What this workstation's station serves. Answers it as the hotel has it then.
void editStation(const PosBfStation &station, const Callback<PosBfStation> &saved, const Callback<> &givenUp);

// How many portions are eaten of each breakfast of a room.
struct MealPortions
{
    PackageBfDetail meal;
    int portions;
};
void choosePortions(const MealCheck &check, const Callback<QList<MealPortions>> &chosen, const Callback<> &givenUp);

// The points of a guest's own card pay for a breakfast, and its holder agrees, or the room does where that is offered,
// too.
struct PointPayment
{
    QString cardNo;
    Num points;
    bool chargesRoom = false;
};
void promptPointPayment(const QString &rmno, const QStringList &cards, bool offersRoom,
                        const Callback<PointPayment> &chosen, const Callback<> &givenUp);
