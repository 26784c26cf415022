#pragma once

#include "app/records/actions.h"

class SuggestDataInput;
struct CmsList;

void openCommissionEditForm(const CmsList &record, const CompletionHandler &saved);

// Creates a field that finds a stay by its guest or room.
SuggestDataInput *createCommissionStaySearchField();
// Creates a field that finds the company that receives a commission.
SuggestDataInput *createCommissionPayeeSearchField();
