#pragma once

#include "ui/codes/suggest_data_input.h"

// A receivable account that can be charged, by its number or a part of its name.
SuggestDataInput *receivableField();
