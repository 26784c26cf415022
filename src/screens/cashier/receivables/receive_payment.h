#pragma once

#include "app/records/actions.h"
#include "hotel/receivable/shown_receivable.h"

void openReceivablePayment(const ShownReceivable &account, const CompletionHandler &done);
void openReceivablePhonePayment(const ShownReceivable &account, const CompletionHandler &done);
