#pragma once

#include "ui/codes/suggest_data_input.h"

// A receivable account that can be charged, by its number or a part of its name. What leaves an account, or is linked
// to it, goes to another one.
SuggestDataInput *receivableField(const QString &from = "0");
