#pragma once

#include "hotel/cashier/card_payments.h"

// How a payment gets to the card terminal: as usual, or the terminal has done it already and it is found by its number,
// or it is entered by hand.
namespace CardEntry {
void ask(const CardPayment &payment, const Reply<CardEntered> &chosen, const Reply<> &givenUp);
// Says why not, unless the user knows.
Reply<QString> tell();
// The same, and has it done. What became of an earlier one is known before the guest is asked to pay.
void take(const CardPayment &payment, const Reply<CardPayment> &done, const Reply<CardFault> &failed);
// See CardPayments::afterEarlier. What the terminal doesn't say its slips do, and somebody looks at them.
void afterEarlier(const QList<Num> &accounts, const Reply<> &free, const Reply<QString> &failed = tell());
// The same for payments in every way: nothing can be posted to who has left.
void beforeLeaving(const QList<Num> &accounts, const Reply<> &free, const Reply<QString> &failed = tell());
// Says what became of a deposit at the check-in, until the terminal knows it better.
inline QString depositNotice(Num account) { return "deposit " + account.toString(); }
} // namespace CardEntry

// After a login the payments by card that the program was ended with are looked after, and the user hears what became
// of them.
void connectCardPayments();
