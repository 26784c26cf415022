#pragma once

#include "local/codes/transaction_codes.h"

// The payment methods that the user can select. Disabled and hidden payment codes are never included. The hotel can
// reserve some codes for certain users, with the option account/payTaCodeControl.
namespace LocalDBUtil {

struct PaymentFilter
{
    bool includesPreAuthorisations = true;
    bool includesTerminalPayments = false; // payments at the card terminal, if the hotel uses one
    bool includesMemberPayments = false;   // stored value and points
    bool includesReceivables = false; // the amount is charged to a receivable account, and paid after the check-out
    // Cash, bank card, cheque and internal transfer. If false, lists of single codes still contain the payments by bank
    // card.
    bool includesOrdinaryPayments = true;
    bool excludesCheckoutOnlyPayments = false; // excludes payments that are only allowed at check-out
    // The module in which the user pays: "F" front desk, "A" accounts receivable or "P" point of sale. Several letters
    // mean all modules.
    QString scope = QStringLiteral("FAP");
    bool includesTbaCategory = false; // payments of the posting category "TBA"
    bool includesAlipay = true;
};

// Returns false for a pre-authorisation, which only reserves money on the guest's card. Also returns false for the cash
// code of the check-out, because the hotel can use it to pay money back to the guest.
bool receivesMoneyImmediately(const CodeTransaction &code);
// Hotels may have different codes for cash and cheques before arrival, during the stay and at departure. Returns "cash"
// or "cheque" for such a code, otherwise an empty text.
QString cashOrChequeKindOfCode(const CodeTransaction &code);
// Returns one entry per payment method, such as cash, bank card and cheque. The entries have no codes of their own,
// only a transaction code for each stage of the stay.
QList<PayWay> getPayWay(const PaymentFilter &filter = {});
// Returns the hotel's payment categories, with the payment codes as their children. Cash, cheque and receivable account
// are single entries without children.
QList<PayWay> getPayWay2(const PaymentFilter &filter = {});
// Returns the payment codes that contain the text. If there are none, returns the tree of getPayWay2().
QList<PayWay> getPayWay3(const QString &text, const PaymentFilter &filter = {});
// Returns the suggestions for a field in which the user enters a code: the result of getPayWay3(), and the category
// with exactly this code. An empty field suggests the tree of getPayWay2().
QList<PayWay> suggestPayWays(const QString &input, const PaymentFilter &filter = {});
// Returns the payment codes that begin with the text, as a list without categories.
QList<PayWay> getPayWayByOneLevel(const QString &text = {}, const PaymentFilter &filter = {});
// Returns the revenue categories, each with the charges whose code begins with the text.
QList<PayWay> getChargeTree(const QString &text = {});

} // namespace LocalDBUtil
