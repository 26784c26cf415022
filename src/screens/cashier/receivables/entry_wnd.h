#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"
#include "ui/lists/list_view.h"

// Shows where an entry comes from, such as a guest's folio or the bill of an outlet. Also lists the entry's payment
// matches, which assign payments to the charges that they cover.
void showReceivableEntryDetails(const ArAccount &entry);
// Like showReceivableEntryDetails(), with a button that marks the entry as audited.
void promptToAuditReceivableEntry(const ArAccount &entry, const CompletionHandler &audited);

// Lists charges with the payments that cover them. `criteria` contains the number of a payment match or of an entry,
// and only the charges and payments that belong to it are listed.
void fetchChargePaymentPairs(const ArApplyDetailDto &criteria, const ListCallback &show);
QList<GridColumn> chargePaymentPairColumns();

// Shows the accounts that are linked with this one. The user can add and remove links.
void openLinkedAccountsEditor(const ArAccountDto &account, const Callback<> &changed);
