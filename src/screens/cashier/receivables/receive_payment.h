#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/receivable_view.h"

void openReceivablePayment(const ReceivableView &account, const CompletionHandler &done);
void openReceivablePhonePayment(const ReceivableView &account, const CompletionHandler &done);
