#pragma once

#include "app/records/actions.h"

class SuggestDataInput;
struct CmsList;

void editCommission(const CmsList &record, const CompletionHandler &saved);

// Create the fields that find a stay by its guest or room, and a company that receives commissions.
SuggestDataInput *commissionStayField();
SuggestDataInput *commissionPayeeField();
