#pragma once

#include "ui/codes/suggest_data_input.h"

// Creates a field that finds a receivable account by its number or a part of its name. It doesn't offer
// `excludedAccount`, such as the account from which entries are transferred. "0" excludes none.
SuggestDataInput *createReceivableAccountField(const QString &excludedAccount = "0");

// Creates a field for one of the hotel's salespeople. Offers only those who are active.
SuggestDataInput *createActiveSalespersonField();
