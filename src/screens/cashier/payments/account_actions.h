#pragma once

#include "app/records/actions.h"
#include "hotel/folio/folio_view.h"

// What can be done on the folio of a stay.
const QList<Action<FolioView>> &accountActions();
