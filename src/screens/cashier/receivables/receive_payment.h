#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/receivable_view.h"

// A company pays on its account: by transfer, in cash, by card or with a phone.
void receivePayment(const ReceivableView &account, const CompletionHandler &done);
void receivePhonePayment(const ReceivableView &account, const CompletionHandler &done);
