#pragma once

#include "app/records/actions.h"
#include "hotel/folio/shown_folio.h"

// Returns the actions for a folio, the list of a guest's charges and payments: settling it, posting to it, correcting
// it and printing it. Also those that only belong to its screen, such as "Back".
const QList<Action<ShownFolio>> &allFolioActions();
