#pragma once

#include "hotel/cashier/card_payments.h"
#include "ui/panels/dialog.h"

class QLineEdit;

// How a payment gets to the card terminal: as usual, or the terminal has done it already and it is found by its number,
// or it is entered by hand.
class CardEntry : public AbstractWnd
{
    Q_OBJECT

public:
    static void ask(const Reply<CardEntered> &chosen, const Reply<> &givenUp);
    // The same, and has it done.
    static void take(const CardPayment &payment, const Reply<CardPayment> &done, const Reply<CardFault> &failed);

private:
    CardEntry(CardEntered::Way way, const Reply<CardEntered> &chosen, const Reply<> &givenUp);
    void closeRequested() override;

    const Reply<> givenUp;
};
