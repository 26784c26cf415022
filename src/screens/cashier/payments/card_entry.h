#pragma once

#include "hotel/cashier/card_payments.h"

// How a payment gets to the card terminal: as usual, or the terminal has done it already and it is found by its number,
// or it is entered by hand.
namespace CardEntry {
void promptEntryMode(const CardPayment &payment, const Callback<CardPaymentEntry> &chosen, const Callback<> &givenUp);
// Says why not, unless the user knows.
Callback<QString> errorHandler();
// The same, and has it done. What became of an earlier one is known before the guest is asked to pay.
void processPayment(const CardPayment &payment, const Callback<CardPayment> &done,
                    const Callback<CardPaymentError> &failed);
// See CardPayments::afterEarlier. What the terminal doesn't say its slips do, and somebody looks at them.
void ensureNonePending(const QList<Num> &accounts, const Callback<> &free,
                       const Callback<QString> &failed = errorHandler());
// The same for payments in every way: nothing can be posted to who has left.
void beforeCheckOut(const QList<Num> &accounts, const Callback<> &free,
                    const Callback<QString> &failed = errorHandler());
// Says what became of a deposit at the check-in, until the terminal knows it better.
inline QString depositNoticeKey(Num account) { return "deposit " + account.toString(); }
} // namespace CardEntry

// After a login the payments by card that the program was ended with are looked after, and the user hears what became
// of them.
void connectCardPayments();
