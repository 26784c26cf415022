#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "base/value.h"

// A card slip that the guest has signed, with the terminal's request and response.
struct SignRequisitions : OperationInfo
{
    Q_GADGET
    Q_PROPERTY(QString operator MEMBER terminalOperator)
    FIELDS(QString, accntType, accnt)         // the account that was paid
    FIELDS(QString, merchantName, merchantNo) // the hotel, as it is printed on the slip
    FIELD(QString, terminalNo)
    QString terminalOperator; // sent as "operator", which is a keyword in C++
    FIELDS(QString, cardNo, transType, batchNo, voucherNo)
    FIELD(QDateTime, dealDatetime)     // time of the transaction
    FIELDS(QString, refNo, authNo)     // numbers from the terminal and from the bank
    FIELDS(QString, amount, reference) // `reference` is only used by the server
    FIELDS(QString, request, response) // the texts that were exchanged with the terminal
    FIELDS(QString, isChecked, taCode) // `taCode` is the payment code
};

// A transaction in the list of the company that processes the hotel's card payments. Belongs to the server's
// interface, but this program doesn't use it.
struct FuiouCheckBill : OperationInfo
{
    Q_GADGET
    FIELDS(QString, terminalNo, transType, voucherNo, refNo, amount)
    FIELDS(QString, fileName, filePosition) // the file that contains the list, and the place in it
    FIELDS(QString, src, isChecked)
};

// The card payments that have to be reversed because the settlement of an account is reversed.
struct RequiredCardReversals
{
    // Values of `type` in the server's rows.
    static constexpr QLatin1String Payment{"A"};
    static constexpr QLatin1String CapturedHold{"C"}; // the amount was first reserved on the card, and then charged
    static constexpr QLatin1String OtherPayment{"Z"}; // the user has to reverse it without a terminal

    QVariantList transactionsToReverse; // to be reversed at the terminal, one after the other
    int paymentCount = 0, capturedHoldCount = 0;
    bool needsManualReversal = false;    // the user has to reverse some of the payments without this program
    bool hasIrreversiblePayment = false; // one of the payments can't be reversed, so the settlement can't be, either
    // Returns the question that the user has to confirm first. Empty if there is nothing to reverse at a terminal.
    QString confirmationText() const;

    static RequiredCardReversals fromTransactions(const QVariantList &transactions);
};
