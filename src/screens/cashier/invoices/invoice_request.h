#pragma once

struct AccountToInvoice;

// Opens a form that requests an invoice for settled bills of an account. The request is sent to the tax office's
// interface.
void openInvoiceRequestForm(const AccountToInvoice &account);
