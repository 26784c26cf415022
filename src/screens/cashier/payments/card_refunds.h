#pragma once

#include "hotel/cashier/card_payments.h"

// Gives their money back to the cards that paid a settlement, one after the other at the terminal. Only then the
// settlement itself may be taken back. What was given back stays so when another one fails.
void refundSettlementCards(const QString &closeId, const Callback<> &done);
// The same for payments that were never posted.
void refundUnpostedPayments(const QList<CardPayment> &payments, const Callback<CardPayment> &returned,
                            const Callback<> &done);
