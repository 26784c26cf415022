#pragma once

#include "ui/lists/list_view.h"

// A charge with the payment that covers it.
QList<GridColumn> coveredColumns();
