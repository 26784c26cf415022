#pragma once

#include "hotel/housekeeping/breakfast.h"
#include "ui/lists/list_view.h"

// Describes a list of the breakfasts that guests are entitled to, with totals. toMealRows() creates its rows, with the
// number of portions that are left.
ListView::Table entitledMealsTableDefinition(const ListSource &source);
QVariantList toMealRows(QList<PackageBfDetail> meals);

// Describes a list of the breakfasts that were consumed today or, with `sta` PosBfCost::Cancelled, of the cancelled
// ones. The search field "rmno" limits it to one room.
ListView::Table todaysConsumedMealsTableDefinition(const QString &sta = PosBfCost::Valid);

QWidget *createAllRoomsMealsPage();
// Creates a page with the list of consumed breakfasts, and a button that cancels the selected one.
QWidget *createConsumedMealsPage(const ListView::Table &table, const Callback<> &mealCancelled);
