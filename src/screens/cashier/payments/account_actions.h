#pragma once

#include "app/records/actions.h"
#include "hotel/folio/folio_view.h"

const QList<Action<FolioView>> &accountActions();
