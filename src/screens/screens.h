#pragma once

#include "app/module_area.h"

// Every screen of the module area by its key.
const QList<Screen> &screens();
// Makes the windows that the main window opens.
void connectWindows();
