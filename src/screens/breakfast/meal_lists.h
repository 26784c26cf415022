#pragma once

#include "ui/lists/list_view.h"

struct PackageBfDetail;

// Describes a list of the breakfasts that guests are entitled to, with totals. toMealRows() creates its rows.
ListView::Table entitledMealsTableDefinition(const ListSource &source);
QVariantList toMealRows(QList<PackageBfDetail> meals);
// Describes a list of the breakfasts that were consumed today. With `showsCancelled`, it lists the cancelled ones
// instead. The search field "rmno" limits it to one room.
ListView::Table todaysConsumedMealsTableDefinition(bool showsCancelled = false);

QWidget *createAllRoomsMealsPage();
// Creates a page with the list of consumed breakfasts, and a button that cancels the selected one.
QWidget *createConsumedMealsPage(const ListView::Table &table, const Callback<> &cancelled);
