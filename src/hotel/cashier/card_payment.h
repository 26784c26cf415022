#pragma once

#include "hotel/cashier/accredit.h"
#include "hotel/cashier/card_terminal.h"
#include "hotel/folio/folio.h"

// What a card terminal does for an account, on its way from the terminal to the hotel's books.
struct CardPayment : Record
{
    Q_GADGET
    FIELD(QString, operation) // see IPosMisService
    FIELD(QString, taCode)    // the payment code whose terminal works
    PART(PosSt, st)
    PART(Account, line)    // the payment; none while an amount is only held
    PART(Accredit, hold)   // what the card holds, or held until it was paid from there
    FIELD(bool, isSale)    // the caller posts it with what was sold, and calls sold()
    FIELD(bool, charged)   // the terminal has said so
    FIELD(bool, holdTold)  // and the hotel knows what became of the held amount
    FIELD(QString, undone) // a transaction of an earlier settlement that is taken back
    FIELD(Num, undoneFrom) // that settlement
    FIELD(QString, room)   // of who pays, for the notices
    FIELD(QDateTime, sent) // to the terminal
    FIELD(QString, user)   // who takes it
    // The chosen lines that it pays for.
    FIELD(QString, settled)

    // A line with a negative payment gives the amount back.
    static CardPayment of(const Account &line);
    // As much of a held amount as the line says. Where it was held without a terminal, that of the line's code takes
    // it.
    static CardPayment captureHold(const Accredit &hold, Account line);
    static CardPayment placeHold(const Accredit &amount);
    // Gives back what a card paid on this folio, where it did: the terminal wants to know which. Chosen lines come
    // first. No payment gives back more than it has left; the rest is another refund.
    static CardPayment refund(const Account &line, const QList<Account> &folio, const QList<Num> &chosen = {});
    // Whether a terminal took it, under whichever code it stands in the books.
    static bool isTerminalPayment(const Account &line);
    // Gives the amount back before it was posted.
    static CardPayment refundUnposted(const CardPayment &taken);
    // The card holds it no longer.
    static CardPayment releaseHold(const Accredit &hold);
    // Takes back what a card paid, as a row of CardReversal has it.
    static CardPayment reverseTransaction(const QVariant &transaction, Num closeId = {});

    // What the terminal did counts, not what it was asked for.
    void applyTerminalResult(const PosSt &result);
    // By what the terminal calls it, whoever has written down the rest. The slip of a refund may bear the number of its
    // payment.
    static bool isSameTransaction(const Account &a, const Account &b);

    // Until then the guest may still confirm it there, and the terminal knows of nothing yet.
    QDateTime confirmableUntil() const { return sent.addMSecs(IPosMisService::operationTimeout.count()); }
    Num accnt() const { return line ? line->accnt : hold ? hold->accnt : Num(); }
    QString description() const; // "The refund of 80.00"
};
