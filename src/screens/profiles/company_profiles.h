#pragma once

#include "app/window/module_area.h"

// Create the screens for companies, travel agents and booking centres.
HistroyClient *createCompanyListScreen();
HistroyClient *createCompanyProfileScreen();
