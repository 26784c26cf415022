#pragma once

#include "hotel/housekeeping/meal_check.h"

// Opens a dialog that sets which breakfasts this workstation serves. Calls `saved` with the stored settings.
void editStation(const PosBfStation &station, const Callback<PosBfStation> &saved, const Callback<> &cancelled);

// The portions that a guest consumes of one breakfast.
struct MealPortions
{
    PackageBfDetail meal;
    int portions;
};
void choosePortions(const MealCheck &check, const Callback<QList<MealPortions>> &chosen, const Callback<> &cancelled);

// How a guest pays for a breakfast: with points of a member's card, or by a charge to the room.
struct PointPayment
{
    QString cardNo;
    Num points;
    bool chargesRoom = false;
};
void promptPointPayment(const QString &rmno, const QStringList &cards, bool offersRoom,
                        const Callback<PointPayment> &chosen, const Callback<> &cancelled);
