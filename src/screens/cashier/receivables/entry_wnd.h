#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"
#include "ui/lists/list_view.h"

// The folio or the outlet's bill behind an entry, and what was written off of it.
void showReceivableEntry(const ArAccount &entry);
// The same, to be audited there.
void auditEntry(const ArAccount &entry, const CompletionHandler &audited);

// Charges with the payments that cover them, of one write-off or of one entry.
void listWriteOffPairs(const ArApplyDetailDto &like, const ListCallback &show);
QList<GridColumn> writeOffPairColumns();

// The accounts that belong together.
void showLinkedAccounts(const ArAccountDto &account, const Callback<> &changed);
