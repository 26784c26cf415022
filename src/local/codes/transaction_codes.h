#pragma once

#include "local/codes/code_tables.h"

// A payment method, or a category with the payment methods as its children. The transaction code of a payment method
// may differ before arrival (preTa), during the stay (inTa) and at departure (outTa).
struct PayWay : Record
{
    Q_GADGET
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, code)
    static constexpr QLatin1String Cash{"A"}, Cheque{"B"}, Receivable{"J"}; // values of `flag` for payment categories
    static constexpr QLatin1String Charge{"B"}; // `flag` of a charge in getChargeTree(), which contains no cheques
    FIELD(QString, flag)
    PART(CodeTransaction, preTa)
    PART(CodeTransaction, inTa)
    PART(CodeTransaction, outTa)
    FIELD(QString, price)  // only set for charges
    FIELD(QString, tacode) // for charges, the same as `code`
    FIELD(QList<PayWay>, children)
};

namespace LocalDBUtil {

struct TransactionCodeFilter
{
    bool includesHidden = false;
    bool excludesCheckoutOnlyPayments = false; // excludes payments that are only allowed at check-out
    // The letter of the module that uses the codes, such as StaticConst::APP_SCOPE_FRONT. An empty text or several
    // letters mean all modules.
    QString scope{};
};
// Returns the codes for charges, sorted by code.
QList<CodeTransaction> getCodeTransactionCharge(const TransactionCodeFilter &filter = {});
// Returns the codes for charges and payments.
QList<CodeTransaction> getCodeTransaction();
// Returns the codes for payments, sorted by their list order.
QList<CodeTransaction> getCodeTransactionPay(const TransactionCodeFilter &filter = {});

struct PaymentCodeFilter
{
    enum { Shown, Hidden } visibility = Shown;
    bool includesPreAuthorisations = true; // and payments at a card terminal
    bool includesMemberCards = true;
    bool includesReceivables = true;
    bool excludesCheckoutOnlyPayments = false;
    QString scope{}; // as in TransactionCodeFilter
};
// Returns only the shown codes for payments, or only the hidden ones.
QList<CodeTransaction> getCodeTransactionFilterPay(const PaymentCodeFilter &filter = {});
// Returns the categories with their codes as children: posting categories with charges and, if `includesPayments` is
// true, payment categories with payments.
QList<PayWay> getCodeTransactionChargeOfCategory(bool shownOnly = false, bool includesPayments = true);
QList<CodeTransaction> getCodeTransactionByCatPosting(const QString &catPosting);

std::optional<CodeTransaction> getCodeTransactionByCode(const QString &code, bool shownOnly = false);
// Also returns disabled and hidden codes. Despite its name, it isn't limited to mobile payments.
std::optional<CodeTransaction> getCodeTransactionScanpayByCode(const QString &code);
// Returns the code for transfers to accounts receivable, or a null text if there is none.
QString getArCode();

// Returns the code with which a payment field begins: that of the payment category for cash or, if there is none, a
// transaction code for cash. `stage` is "Pre" (before arrival), "In" (during the stay) or "Out" (at departure).
QString getRMBWayItem(const QString &stage);
// Returns the payment category for cash, with only its descriptions.
PayWay getRMBWayItem2();
// Returns the default code for a pre-authorisation.
QString getCreditWayItem();
CodeTransaction getCreditCodeTransaction();
// Returns an entry for payments at the card terminal, with only its descriptions.
PayWay getFuiouWayItem();

} // namespace LocalDBUtil
