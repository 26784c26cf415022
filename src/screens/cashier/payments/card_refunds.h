#pragma once

#include "hotel/cashier/card_payments.h"

// Refunds all card payments of a settlement at the card terminal. This has to succeed before the settlement may be
// reversed. If one refund fails, the earlier refunds aren't undone.
void refundCardPaymentsOfSettlement(const QString &settlementNumber, const Callback<> &done);
// Refunds card payments that haven't been posted to any account, for example because the sale was cancelled. Calls
// `onPaymentRefunded` with the original payment after each refund, and `done` after the last one.
void refundUnpostedPayments(const QList<CardPayment> &payments, const Callback<CardPayment> &onPaymentRefunded,
                            const Callback<> &done);
