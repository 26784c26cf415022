#pragma once

#include "app/window/module_area.h"

// The same for companies, travel agents and booking centres.
HistroyClient *makeCompanyClient();
HistroyClient *makeCompanyDetailClient();
