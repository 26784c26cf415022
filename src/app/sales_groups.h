#pragma once

#include "ui/codes/code_list.h"

QWidget *salesGroupControls(SuggestDataGrid *panel);

// Sales groups, with the way to the screen that keeps them.
inline constexpr CodeList SuggestSalesCodeDescript{.match = {}, .controls = salesGroupControls};
