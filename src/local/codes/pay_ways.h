#pragma once

#include "local/codes/transaction_codes.h"

// Returns the payment methods that the user can select. Only active and visible payment codes are included.
//
// The hotel can reserve some codes for certain users, with the option account/payTaCodeControl.
namespace LocalDBUtil {

struct PaymentFilter
{
    bool includesPreAuthorisations = true;
    bool includesTerminalPayments = false; // payments at the card terminal, if the hotel uses one
    bool includesMemberPayments = false;   // stored value and points
    bool includesReceivables = false;
    // Cash, bank card, cheque and internal transfer. If false, only payments by card are included.
    bool includesOrdinaryPayments = true;
    bool excludesCheckoutOnlyPayments = false; // excludes payments that are only allowed at check-out
    // Only returns the codes for one module: "F" front desk, "A" accounts receivable or "P" point of sale. Several
    // letters mean all modules.
    QString scope = QStringLiteral("FAP");
    bool includesTbaCategory = false; // payments of the posting category "TBA"
    bool includesAlipay = true;
};

// Whether the hotel certainly receives money at once. A pre-authorisation only reserves money on the guest's card. With
// the cash code for the check-out, the hotel can also pay money back to the guest.
bool receivesMoneyImmediately(const CodeTransaction &code);
// Hotels may have different codes for cash and cheques before arrival, during the stay and at departure. Returns "cash"
// or "cheque" for such a code, otherwise an empty text.
QString cashOrChequeKindOfCode(const CodeTransaction &code);
// Returns one entry per payment method.
QList<PayWay> getPayWay(const PaymentFilter &filter = {});
// Returns a tree of the payment categories with their codes. Cash, cheque and receivable account are single entries
// without children.
QList<PayWay> getPayWay2(const PaymentFilter &filter = {});
// Returns the payments whose code contains the text. If there are none, returns the tree of getPayWay2().
QList<PayWay> getPayWay3(const QString &text, const PaymentFilter &filter = {});
// Returns suggestions while the user enters a code. Also finds the entries of getPayWay2() if the whole code was
// entered.
QList<PayWay> suggestPayWays(const QString &input, const PaymentFilter &filter = {});
// Returns the payments whose code begins with the text, without categories.
QList<PayWay> getPayWayByOneLevel(const QString &text = {}, const PaymentFilter &filter = {});
// Returns the revenue categories, each with the charges whose code begins with the text.
QList<PayWay> getChargeTree(const QString &text = {});

} // namespace LocalDBUtil
