#pragma once

#include "hotel/cashier/accredit.h"
#include "hotel/cashier/card_terminal.h"
#include "hotel/folio/folio.h"

// A payment, refund or pre-authorisation at a card terminal. It is stored on this workstation until the server has
// recorded it. A pre-authorisation ("hold") reserves an amount on the card, which can be captured (charged to the card)
// or released later. The fields are stored under their names, so these must not change.
struct CardPayment : Record
{
    Q_GADGET
    FIELD(QString, operation) // one of CardTerminalOperation
    FIELD(QString, taCode)    // payment code, which determines the terminal
    PART(PosSt, st)           // the request to the terminal, and later its result
    PART(Account, line)       // the payment for the account; unset if an amount is only reserved
    PART(Accredit, hold)      // the pre-authorisation that is created, captured or released
    FIELD(bool, isSale)       // pays an ArticleSale; the caller posts it together with the sale
    FIELD(bool, charged)      // the terminal has confirmed the operation
    FIELD(bool, holdTold)     // the server was told: it has recorded the new state of `hold`
    FIELD(QString, undone)    // not a flag: the id of the earlier card transaction that this one reverses
    FIELD(Num, undoneFrom)    // the settlement that the reversed transaction belongs to
    FIELD(QString, room)      // names the payer in notifications: the room, or a name
    FIELD(QDateTime, sent)    // time at which it was sent to the terminal
    FIELD(QString, user)
    // Not a flag: the ids of the account lines that this payment is for, separated by ",".
    FIELD(QString, settled)

    // The next functions only create the record of an operation. CardPayments::executeAndPostPayment() then sends it to
    // the terminal.

    // Creates a payment from a line of the guest's account (the "folio"). Creates a refund if the amount is negative.
    static CardPayment fromUnpostedFolioLine(const Account &line);
    // Creates a payment that captures the line's amount, which was reserved on the card before. If it was reserved
    // without a terminal, the terminal for the line's payment code is used.
    static CardPayment makeCapture(const Accredit &hold, Account line);
    static CardPayment makeHold(const Accredit &hold);
    // Creates a refund for the amount of `line`. The terminal has to know the original payment, so a matching one is
    // selected from `folio`, preferably one of the `chosen` lines. If that payment is smaller than the amount, only its
    // amount is refunded, and the caller has to refund the rest separately.
    static CardPayment makeRefundFromFolio(const Account &line, const QList<Account> &folio,
                                           const QList<Num> &chosen = {});
    // Creates a refund for a payment of an ArticleSale that was cancelled before it was posted.
    static CardPayment makeRefundOfUnposted(const CardPayment &original);
    static CardPayment makeHoldRelease(const Accredit &hold);
    // Creates the reversal of a card transaction. `transaction` is one of RequiredCardReversals::transactionsToReverse,
    // and `closeId` the number of its settlement.
    static CardPayment makeReversalOfTransaction(const QVariant &transaction, Num closeId = {});

    // Whether the payment was made at a card terminal. The payment code alone isn't enough: some lines have a code
    // without a terminal, although a terminal has charged the card.
    static bool isTerminalPayment(const Account &line);

    // Stores the terminal's result. Its amount replaces the requested one, because they may differ.
    void applyTerminalResult(const PosSt &result);
    // Whether the pre-authorisation `hold` is created by this operation, and not captured or released.
    bool isNewHold() const { return !line && hold && hold->isNew(); }
    // Whether two account lines belong to the same card transaction. Compares the terminal's reference numbers, because
    // the user may have entered the other fields by hand.
    static bool isSameTransaction(const Account &a, const Account &b);

    // The time until which the guest may still enter the PIN at the terminal.
    QDateTime pinEntryDeadline() const { return sent.addMSecs(IPosMisService::cardTerminalOperationTimeout.count()); }
    QString number() const { return st->creditNo; } // unique; also sent to the terminal
    Num accnt() const;                              // unset for makeReversalOfTransaction()
    QString description() const;                    // "The refund of 80.00"
};
