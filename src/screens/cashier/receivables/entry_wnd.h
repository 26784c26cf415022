#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"
#include "ui/lists/list_view.h"

// The folio or the outlet's bill behind an entry, and what was written off of it.
void showEntry(const ArAccount &entry);
// The same, to be audited there.
void auditEntry(const ArAccount &entry, const Done &audited);

// Charges with the payments that cover them, of one write-off or of one entry.
void listCovered(const ArApplyDetailDto &like, const ListAnswer &show);
QList<GridColumn> coveredColumns();

// The accounts that belong together.
void showLinks(const ArAccountDto &account, const Reply<> &changed);
