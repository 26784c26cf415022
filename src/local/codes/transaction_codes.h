#pragma once

#include "local/codes/code_tables.h"

// A payment method. Its transaction code may differ before arrival (preTa), during the stay (inTa) and at departure
// (outTa). A record can also be a category, with the payment methods as its children.
struct PayWay : Record
{
    Q_GADGET
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, code)
    static constexpr QLatin1String Cash{"A"}, Cheque{"B"}, Receivable{"J"}; // values of `flag` for payment categories
    static constexpr QLatin1String Charge{"B"};                             // `flag` of an entry in getChargeTree()
    FIELD(QString, flag)
    PART(CodeTransaction, preTa)
    PART(CodeTransaction, inTa)
    PART(CodeTransaction, outTa)
    FIELD(QString, price)
    FIELD(QString, tacode)
    FIELD(QList<PayWay>, children)
};

// `scope` is the letter of the module that uses a code: "F" front desk, "A" accounts receivable, "P" point of sale.
// Several letters mean all modules.
namespace LocalDBUtil {

// Returns the codes for charges, sorted by code.
QList<CodeTransaction> getCodeTransactionCharge(bool shownOnly = true, const QString &scope = {});
QList<CodeTransaction> getCodeTransaction();
// Returns the codes for payments, sorted by their list order. If `beforeCheckoutOnly` is true, omits codes that are
// only allowed at check-out.
QList<CodeTransaction> getCodeTransactionPay(bool shownOnly = true, bool beforeCheckoutOnly = false,
                                             const QString &scope = {});
// Returns either the shown or the hidden codes for payments. The other parameters tell which kinds are included.
QList<CodeTransaction> getCodeTransactionFilterPay(bool shown = true, bool preAuth = true, bool members = true,
                                                   bool receivables = true, bool beforeCheckoutOnly = false,
                                                   const QString &scope = {});
// Returns the categories with their codes as children: posting categories with charges and, if `payments` is true,
// payment categories with payments.
QList<PayWay> getCodeTransactionChargeOfCategory(bool shownOnly = false, bool payments = true);
QList<CodeTransaction> getCodeTransactionByCatPosting(const QString &catPosting);

std::optional<CodeTransaction> getCodeTransactionByCode(const QString &code, bool shownOnly = false);
// Also returns disabled and hidden codes. Despite its name, it accepts the codes of all kinds of payments.
std::optional<CodeTransaction> getCodeTransactionScanpayByCode(const QString &code);
// Returns the code for transfers to accounts receivable, or a null text if there is none.
QString getArCode();

// Returns the default code for cash. `stage` is "Pre" (before arrival), "In" (during the stay) or "Out" (at departure).
QString getRMBWayItem(const QString &stage);
// Returns the payment category for cash, with only its descriptions.
PayWay getRMBWayItem2();
// Returns the default code for a pre-authorisation.
QString getCreditWayItem();
CodeTransaction getCreditCodeTransaction();
// Returns an entry for payments at the card terminal, with only its descriptions.
PayWay getFuiouWayItem();

} // namespace LocalDBUtil
