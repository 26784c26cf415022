#pragma once

#include "hotel/cashier/card_payments.h"

namespace CardEntry {
// Asks the user how to enter a card payment: charge the card at the terminal now, query the terminal for a payment that
// it has already made, or type the payment's data.
void promptEntryMode(const CardPayment &payment, const Callback<CardPaymentEntryMethod> &proceed,
                     const Callback<> &cancelled);
// Returns a handler that shows an error to the user. An empty text means that the error was shown already.
Callback<QString> createErrorAlertHandler();
// Resolves pending earlier payments, asks for the entry mode, and makes the payment.
void makePayment(const CardPayment &payment, const Callback<CardPayment> &done,
                 const Callback<CardPaymentError> &failed);
// Calls `proceed` if no card payment for these accounts is pending, see CardPayments::ensureNoPendingPayments(). If the
// terminal doesn't know whether it has charged a card, asks the user to look at the terminal's receipts.
void ensureNoCardPaymentPending(const QList<Num> &accounts, const Callback<> &proceed,
                                const Callback<QString> &failed = createErrorAlertHandler());
// The same check for all kinds of payments, not only by card. To be called before a check-out, because nothing can be
// posted after it.
void ensureNoPaymentOfAnyKindPending(const QList<Num> &accounts, const Callback<> &proceed,
                                     const Callback<QString> &failed = createErrorAlertHandler());
// Returns the key of the notice about a failed deposit. With this key, the notice is removed when the terminal reports
// the outcome.
inline QString failedDepositNoticeId(Num account) { return "deposit " + account.toString(); }
} // namespace CardEntry

// Called once when the program starts. After each login, finds out whether card payments have succeeded that were
// interrupted when the program ended, and tells the user.
void resolveInterruptedCardPayments();
