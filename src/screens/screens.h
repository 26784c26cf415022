#pragma once

#include "app/window/module_area.h"

// Returns all screens that can be opened in the main window's content area, with the keys that identify them.
const QList<ScreenDefinition> &allScreenDefinitions();
// Sets the functions with which the main window and other shared code open windows of the screens, such as the member
// search.
void setMainWindowDependencies();
// Called once when the program starts. Deletes files that a crash has left behind. After each login, resumes tasks that
// weren't finished when the program ended, such as card payments.
void resumeInterruptedWork();
