#pragma once

#include "screens/cards/card_screen.h"

class MemberCardInput;
class NumericTextinput;
class SuggestDataInput;

QList<Action<CardView>> cardMoneyActions();

// Creates the field for the payment method with which a guest puts money on a card.
SuggestDataInput *cardPaymentField();
FieldRules cardPaymentRules();

// Defines how a card's entries are printed: the bill for a single entry, and the report of all entries.
struct CardPrintDefinition
{
    const char *creditField, *debitField; // amount fields of an entry
    const char *creditBill, *debitBill;   // the bill for each of these amounts
    const char *report, *cardParameter;   // the report of all entries
    QString (*cardValue)(const CardView &view);
};
Action<CardView> printAction(const CardPrintDefinition &paper);

FieldRules requireAboveZero(const NumericTextinput *amount, const char *reason);
FieldRules requireNonZero(const NumericTextinput *amount, const char *reason);
FormField targetCardField(MemberCardInput *target, const CardView &view);
Action<CardView> openScreenAction(const char *caption, const char *icon, const QString &screen);
