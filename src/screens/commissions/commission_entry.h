#pragma once

#include "base/reply.h"

class SuggestDataInput;
struct CmsList;

// Enters a commission for a stay, or changes one.
void editCommission(const CmsList &record, const Reply<> &saved);

// Stays by their guest or room, and whoever may earn commissions.
SuggestDataInput *commissionStayField();
SuggestDataInput *commissionPayeeField();
