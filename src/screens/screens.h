#pragma once

#include "app/window/module_area.h"

// Returns all screens that can be opened in the main window's content area, with the keys that identify them.
const QList<ScreenDefinition> &allScreenDefinitions();
// Sets the functions with which the main window opens other windows, such as the member search.
void setMainWindowDependencies();
