#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/shown_receivable.h"

// The actions on the shown account and on its selected entries, such as receiving a payment.
const QList<Action<ShownReceivable>> &receivableActions();
