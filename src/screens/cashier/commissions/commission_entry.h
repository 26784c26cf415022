#pragma once

#include "app/records/actions.h"

class SuggestDataInput;
struct CmsList;

// Opens a form for a new or existing commission.
void openCommissionEditForm(const CmsList &record, const CompletionHandler &saved);

// Creates a field that finds a stay by its guest or room.
SuggestDataInput *createCommissionStaySearchField();
// Creates a field that finds the company that receives a commission.
SuggestDataInput *createCommissionPayeeSearchField();
