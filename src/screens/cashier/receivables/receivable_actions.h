#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/receivable_view.h"

const QList<Action<ReceivableView>> &receivableActions();
