#pragma once

#include "app/records/actions.h"

class SuggestDataInput;
struct CmsList;

// Enters a commission for a stay, or changes one.
void editCommission(const CmsList &record, const CompletionHandler &saved);

// Stays by their guest or room, and whoever may earn commissions.
SuggestDataInput *commissionStayField();
SuggestDataInput *commissionPayeeField();
