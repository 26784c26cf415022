#pragma once

#include "app/records/actions.h"
#include "app/window/module_area.h"
#include "ui/lists/list_view.h"

class QLineEdit;

// Members' cards as they are looked for, by a number of the card, of its holder or by name.
ListView::Table memberCardTable(QLineEdit *searchInput);
// From a card to what stands on it. `leave` is called on the way.
QList<Action<QVariant>> cardActions(const std::function<void()> &leave = [] {});

HistroyClient *makeCardListClient();
