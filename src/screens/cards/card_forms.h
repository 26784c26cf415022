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
    const char *creditAmountField, *debitAmountField; // an entry has its amount in one of these fields
    const char *creditBillName, *debitBillName;       // the bills for entries with a credit or a debit amount
    const char *report, *cardReportParameterName; // the report that lists all entries, and its parameter for the card
    QString (*reportedCardId)(const ShownCard &shownCard);
};
// Prints a bill for an entry or an exchange of points. `id` is the only parameter of the bill.
void printCardBill(const char *billCode, const QString &id);
Action<ShownCard> createPrintEntriesAction(const CardEntryPrintDefinition &definition);

// Each error is the key of a text.
FieldRules requireAboveZero(const NumericTextinput *amount, const char *errorIfZero);
FieldRules requireNonZero(const NumericTextinput *amount, const char *errorIfZero);
FieldRules requireAtMost(const NumericTextinput *amount, Money maximum, const char *errorIfNotAboveZero,
                         const char *errorIfTooHigh);
FormField createTargetCardField(MemberCardInput *target, const ShownCard &shownCard);
Action<ShownCard> createOpenScreenAction(const char *caption, const char *icon, const QString &screen);
