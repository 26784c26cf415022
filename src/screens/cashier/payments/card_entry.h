#pragma once

#include "hotel/cashier/card_payments.h"

// Asks the user how to enter a card payment. The terminal can charge the card now, or return a payment that it has
// already made. Otherwise, the user enters the payment by hand.
namespace CardEntry {
void promptEntryMode(const CardPayment &payment, const Callback<CardPaymentEntry> &chosen, const Callback<> &givenUp);
// Returns a handler that shows an error to the user. An empty text means that the error was shown already.
Callback<QString> errorHandler();
// Asks for the entry mode and makes the payment. Pending earlier payments are resolved first.
void processPayment(const CardPayment &payment, const Callback<CardPayment> &done,
                    const Callback<CardPaymentError> &failed);
// See CardPayments::ensureNonePending. If the terminal doesn't know the outcome of a payment, the user has to look at
// the terminal's receipts.
void ensureNonePending(const QList<Num> &accounts, const Callback<> &free,
                       const Callback<QString> &failed = errorHandler());
// Like ensureNonePending(), but for all kinds of payments, because nothing can be posted after the check-out.
void beforeCheckOut(const QList<Num> &accounts, const Callback<> &free,
                    const Callback<QString> &failed = errorHandler());
// Returns the key of the notice about a failed deposit. With this key, the notice is removed when the terminal reports
// the outcome.
inline QString depositNoticeKey(Num account) { return "deposit " + account.toString(); }
} // namespace CardEntry

// Card payments may have been interrupted when the program ended. After the next login, finds out whether they
// succeeded, and tells the user.
void connectCardPayments();
