#pragma once

#include "ui/grids/record_model.h"

inline constexpr auto dayFormat = "YYYY-MM-DD";

// A charge with the payment that covers it.
QList<GridColumn> coveredColumns();
