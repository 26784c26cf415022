#pragma once

#include "base/entity.h"
#include "base/value.h"
#include "local/codes/fields.h"

// What a guest signed for a payment by card, with the terminal's own question and answer.
struct SignRequisitions : OperationInfo
{
    Q_GADGET
    Q_PROPERTY(QString operator MEMBER terminalOperator)
    FIELDS(QString, , accntType, accnt, merchantName, merchantNo, terminalNo)
    QString terminalOperator;
    FIELDS(QString, , cardNo, transType, batchNo, voucherNo)
    FIELD(QDateTime, dealDatetime)
    FIELDS(QString, , refNo, authNo, amount, reference, request, response, isChecked, taCode)
};

// A line of an acquirer's list of what it settled.
struct FuiouCheckBill : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , terminalNo, transType, voucherNo, refNo, amount, fileName, filePosition, src, isChecked)
};

// What becomes of the cards that paid a settlement when it is taken back. Rows as the server lists them: `type` is "A"
// for a payment, "C" for a pre-authorisation that was taken, "Z" for what no terminal takes back.
struct CardReversal
{
    QVariantList rows; // for the terminal, one after the other
    int payments = 0, preAuths = 0;
    bool needsManualReversal = false;    // somebody has to take back others
    bool hasIrreversiblePayment = false; // one was paid in a way that can't be taken back here
    // None when no terminal has anything to do.
    QString confirmationText() const;

    static CardReversal of(const QVariantList &transactions);
};
