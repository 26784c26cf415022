#pragma once

#include "hotel/housekeeping/meal_check.h"

// Opens a dialog that sets which breakfasts this workstation serves. Calls `saved` with the settings that the server
// has stored.
void openMealStationSettings(const PosBfStation &station, const Callback<PosBfStation> &saved,
                             const Callback<> &cancelled);

// The portions of a breakfast that a guest consumes.
struct MealPortionsToConsume
{
    PackageBfDetail meal;
    int portionsToConsume;
};

// Asks how many portions of each breakfast the guests consume, and passes them to `consume`.
void promptPortions(const MealCheck &check, const Callback<QList<MealPortionsToConsume>> &consume,
                    const Callback<> &cancelled);

// How a guest pays for a breakfast: with points of a member's card, or by a charge to the room.
struct MealPayment
{
    QString cardNo{};
    Num points{};
    bool chargesRoom = false;
};

// Asks for the points to pay with. `cards` are the member's cards of the guests in the room. With `offersRoom`, the
// user can also charge the room.
void promptMealPayment(const QString &rmno, const QStringList &cards, bool offersRoom, const Callback<MealPayment> &pay,
                       const Callback<> &cancelled);
