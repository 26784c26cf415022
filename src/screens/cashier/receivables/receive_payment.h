#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/shown_receivable.h"

// Opens a window in which the user receives a payment for the account.
void openReceivablePayment(const ShownReceivable &account, const CompletionHandler &done);
// The same for a payment with the customer's phone, such as with a code that the user scans from it.
void openReceivablePhonePayment(const ShownReceivable &account, const CompletionHandler &done);
