#pragma once

struct InvoiceFor;

// Has the tax office's interface issue an invoice for settlements of an account.
void requestInvoice(const InvoiceFor &account);
