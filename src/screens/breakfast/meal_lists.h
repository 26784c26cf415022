#pragma once

#include "ui/lists/list_view.h"

struct PackageBfDetail;

// Breakfasts that stays may have, with their sums; the rows come from asMeals().
ListView::Table mealTable(const ListSource &source);
QVariantList toMealRows(QList<PackageBfDetail> meals);
// What was eaten today, or taken back again; of one room where it is asked with "rmno".
ListView::Table consumedMealTable(bool isTakenBack = false);

// All of the day.
QWidget *allMealsPage();
// A list of uses with a button that takes one back.
QWidget *createConsumedMealsPage(const ListView::Table &uses, const Callback<> &takenBack);
