#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/receivable_view.h"

// What can be done with the account that is shown and with its entries.
const QList<Action<ReceivableView>> &receivableActions();
