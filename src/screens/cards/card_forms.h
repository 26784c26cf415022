#pragma once

#include "screens/cards/card_screen.h"

class MemberCardInput;
class NumericTextinput;
class SuggestDataInput;

QList<Action<ShownCard>> cardMoneyActions();

// Creates the field for the payment method with which a guest puts money on a card.
SuggestDataInput *createTopUpPaymentMethodField();
FieldRules createTopUpPaymentMethodRules();

// Defines how a card's entries are printed: the bill for a single entry, and the report of all entries.
struct CardEntryPrintDefinition
{
    // An entry either adds to the guest's balance (credit) or takes from it (debit). One of these fields has its value.
    const char *creditAmountField, *debitAmountField;
    const char *creditBillCode, *debitBillCode; // the bills for both kinds of entries
    const char *reportCode;                     // the report that lists all entries
    const char *reportParameterName;            // its parameter for the account or, with points, for the card
    QString (*reportParameterValue)(const ShownCard &shownCard);
};
// Prints a bill for an entry or an exchange of points. `id` is the only parameter of the bill.
void printCardBill(const char *billCode, const QString &id);
Action<ShownCard> createPrintEntriesAction(const CardEntryPrintDefinition &definition);

// Rules for the amount in a form. Each error is the key of a text. An empty field has the value 0. For a negative
// amount, requireAboveZero() has an error text of its own.
FieldRules requireAboveZero(const NumericTextinput *amount, const char *errorIfZero);
FieldRules requireNonZero(const NumericTextinput *amount, const char *errorIfZero);
FieldRules requireAtMost(const NumericTextinput *amount, Money maximum, const char *errorIfNotAboveZero,
                         const char *errorIfTooHigh);
// Creates the field for the other card, to which money or points of the shown card are transferred.
FormField createTargetCardField(MemberCardInput *target, const ShownCard &shownCard);
Action<ShownCard> createOpenScreenAction(const char *caption, const char *icon, const QString &screen);
