#pragma once

#include "app/records/actions.h"
#include "hotel/folio/shown_folio.h"

const QList<Action<ShownFolio>> &allFolioActions();
