#pragma once

#include "app/records/actions.h"
#include "app/window/module_area.h"
#include "ui/lists/list_view.h"

class QLineEdit;

// Defines a list of member cards. The text in `searchInput` can be a card number, the holder's name, or a number that
// identifies the holder.
ListView::Table memberCardSearchTableDefinition(QLineEdit *searchInput);
// Returns actions that open the screens for the selected card. Each action first calls `closeWindow`, which closes the
// window that contains the list.
QList<Action<QVariant>> createActionsToOpenCardScreens(const std::function<void()> &closeWindow);

HistroyClient *createCardListScreen();
