#pragma once

#include "app/window/module_area.h"

// The profiles of guests: a list with a quick form below, and everything about one of them.
HistroyClient *makeGuestClient();
HistroyClient *makeGuestDetailClient();
