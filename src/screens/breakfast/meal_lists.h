#pragma once

#include "ui/lists/list_view.h"

struct PackageBfDetail;

// Breakfasts that stays may have, with their sums; the rows come from asMeals().
ListView::Table mealList(const ListSource &source);
QVariantList asMeals(QList<PackageBfDetail> meals);
// What was eaten today, or taken back again; of one room where it is asked with "rmno".
ListView::Table eatenToday(bool isTakenBack = false);

// All of the day.
QWidget *allMealsPage();
// A list of uses with a button that takes one back.
QWidget *eatenPage(const ListView::Table &uses, const Reply<> &takenBack);
