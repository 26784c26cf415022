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
struct CardPaper
{
    const char *in, *out;               // fields of an entry
    const char *inBill, *outBill;       // their bills
    const char *report, *cardParameter; // of all entries
    QString (*cardValue)(const CardView &view);
};
Action<CardView> printAction(const CardPaper &paper);

// What their forms and actions share.
FieldRules aboveZero(const NumericTextinput *amount, const char *reason);
FieldRules notZero(const NumericTextinput *amount, const char *reason);
FormField targetField(MemberCardInput *target, const CardView &view);
Action<CardView> cardLink(const char *caption, const char *icon, const QString &screen);
