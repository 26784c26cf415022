#pragma once

struct InvoiceAccount;

// Has the tax office's interface issue an invoice for settlements of an account.
void requestInvoice(const InvoiceAccount &account);
