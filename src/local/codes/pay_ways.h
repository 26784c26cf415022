#pragma once

#include "local/codes/transaction_codes.h"

// What a payment field offers: the hotel's payment codes, active and shown, as groups, as a tree or as a list.
//
// The option account/payTaCodeControl reserves single codes to the users that it names.
namespace LocalDBUtil {

struct PaymentFilter
{
    bool preAuth = true;
    bool terminal = false; // the bank-card terminal, while the hotel uses it
    bool members = false;  // stored value and points
    bool receivables = false;
    bool normal = true;              // cash, bank card, cheque and internal transfer; without them only cards are left
    bool beforeCheckoutOnly = false; // leaves out what is taken only at check-out
    QString scope = QStringLiteral("FAP");
    bool tba = false;
    bool scanPay = true;
};

// Neither a pre-authorisation nor cash as it goes back at check-out.
bool isImmediatePayment(const CodeTransaction &code);
// "cash" or "cheque", which may have a code for each stage of the stay.
QString stagedPaymentName(const CodeTransaction &code);
// One entry for each way to pay.
QList<PayWay> getPayWay(const PaymentFilter &filter = {});
// The payment categories with their codes; cash, cheque and receivable are an entry by themselves.
QList<PayWay> getPayWay2(const PaymentFilter &filter = {});
// The codes that contain a typed text, or the tree when there are none.
QList<PayWay> getPayWay3(const QString &text, const PaymentFilter &filter = {});
// What a field offers for the text that was typed so far: a way of the tree is found by its own code, too.
QList<PayWay> findPayWays(const QString &typed, const PaymentFilter &filter = {});
// All codes that begin with the text, in list order.
QList<PayWay> getPayWayByOneLevel(const QString &text = {}, const PaymentFilter &filter = {});
// The revenue categories with those of their charges that begin with the text.
QList<PayWay> getChargeTree(const QString &text = {});

} // namespace LocalDBUtil
