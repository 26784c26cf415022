#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/receivable_view.h"

void receivePayment(const ReceivableView &account, const CompletionHandler &done);
void receivePhonePayment(const ReceivableView &account, const CompletionHandler &done);
