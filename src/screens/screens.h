#pragma once

#include "app/window/module_area.h"

// Every screen of the module area by its key.
const QList<Screen> &screens();
// Makes the windows that the main window opens.
void connectWindowHooks();
