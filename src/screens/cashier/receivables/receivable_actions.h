#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/shown_receivable.h"

const QList<Action<ShownReceivable>> &receivableActions();
