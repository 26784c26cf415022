#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "base/value.h"

// A card slip that the guest has signed, with the terminal's request and response.
struct SignRequisitions : OperationInfo
{
    Q_GADGET
    Q_PROPERTY(QString operator MEMBER terminalOperator)
    FIELDS(QString, accntType, accnt, merchantName, merchantNo, terminalNo)
    QString terminalOperator; // sent as "operator", which is a keyword in C++
    FIELDS(QString, cardNo, transType, batchNo, voucherNo)
    FIELD(QDateTime, dealDatetime)
    FIELDS(QString, refNo, authNo, amount, reference, request, response, isChecked, taCode)
};

// A transaction in the list of the company that processes the hotel's card payments.
struct FuiouCheckBill : OperationInfo
{
    Q_GADGET
    FIELDS(QString, terminalNo, transType, voucherNo, refNo, amount, fileName, filePosition, src, isChecked)
};

// The card payments that have to be reversed because the settlement of an account is reversed.
struct RequiredCardReversals
{
    // Values of `type` in the server's rows. CapturedHold: an amount that was reserved on the card, and then charged.
    // OtherPayment: it can't be reversed at a terminal.
    static constexpr QLatin1String Payment{"A"}, CapturedHold{"C"}, OtherPayment{"Z"};

    QVariantList transactionsToReverse; // to be reversed at the terminal, one after the other
    int paymentCount = 0, preAuthCount = 0;
    bool needsManualReversal = false;    // the user has to reverse some of the payments without this program
    bool hasIrreversiblePayment = false; // one of the payments can't be reversed, so the settlement can't be, either
    // Returns the question that the user has to confirm first. Empty if there is nothing to reverse at a terminal.
    QString confirmationText() const;

    static RequiredCardReversals fromTransactions(const QVariantList &transactions);
};
