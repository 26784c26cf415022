#pragma once

#include "ui/codes/suggest_data_input.h"

// Creates a field that finds a receivable account by its number or a part of its name. For a transfer or link from one
// account to another, `from` is the first account, which is then not offered.
SuggestDataInput *receivableField(const QString &from = "0");
