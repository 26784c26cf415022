#pragma once

#include "screens/cards/card_screen.h"

class MemberCardInput;
class NumericTextinput;
class SuggestDataInput;

// What can be done with the money on a card.
QList<Action<CardView>> cardMoneyActions();

// What money for a card may be paid with.
SuggestDataInput *cardPaymentField();
FieldRules cardPaymentRules();

// The bills and the list of a card's entries.
struct CardPrintDefinition
{
    const char *creditField, *debitField; // fields of an entry
    const char *creditBill, *debitBill;   // their bills
    const char *report, *cardParameter;   // of all entries
    QString (*cardValue)(const CardView &view);
};
Action<CardView> printAction(const CardPrintDefinition &paper);

// What their forms and actions share.
FieldRules requireAboveZero(const NumericTextinput *amount, const char *reason);
FieldRules requireNonZero(const NumericTextinput *amount, const char *reason);
FormField targetCardField(MemberCardInput *target, const CardView &view);
Action<CardView> openScreenAction(const char *caption, const char *icon, const QString &screen);
