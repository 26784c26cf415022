#pragma once

#include "app/window/module_area.h"

// Create the list of guest profiles, and the screen for a single profile.
HistroyClient *createGuestProfileListScreen();
HistroyClient *createGuestProfileScreen();
