#pragma once

#include "local/codes/code_tables.h"

// A payment as a screen offers it, with the code to post before arrival, in house and at departure. Also a category
// with its codes as children.
struct PayWay : Record
{
    Q_GADGET
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, code)
    FIELD(QString, flag) // of a payment category: "A" cash, "B" cheque, "J" receivable
    PART(CodeTransaction, preTa)
    PART(CodeTransaction, inTa)
    PART(CodeTransaction, outTa)
    FIELD(QString, price)
    FIELD(QString, tacode)
    FIELD(QList<PayWay>, children)
};

// The codes under which charges and payments are posted. A scope is the letter of the modules that may use a code:
// "F" front desk, "A" accounts receivable, "P" point of sale; more letters stand for all of them.
namespace LocalDBUtil {

// In the order of their codes.
QList<CodeTransaction> getCodeTransactionCharge(bool shownOnly = true, const QString &scope = {});
QList<CodeTransaction> getCodeTransaction();
// In list order. Those with a balance filter can be taken before check-out too.
QList<CodeTransaction> getCodeTransactionPay(bool shownOnly = true, bool balance = false, const QString &scope = {});
QList<CodeTransaction> getCodeTransactionFilterPay(bool shown = true, bool preAuth = true, bool members = true,
                                                   bool receivables = true, bool balance = false,
                                                   const QString &scope = {});
// Charges by posting category, and payments by payment category.
QList<PayWay> getCodeTransactionChargeOfCategory(bool shownOnly = false, bool payments = true);
QList<CodeTransaction> getCodeTransactionByCatPosting(const QString &catPosting);

std::optional<CodeTransaction> getCodeTransactionByCode(const QString &code, bool shownOnly = false);
// Halted and hidden ones too.
std::optional<CodeTransaction> getCodeTransactionScanpayByCode(const QString &code);
// The code that transfers to accounts receivable; a null text when there is none.
QString getArCode();

// What a payment field starts with for cash, at the stage "Pre" (before arrival), "In" (in house) or "Out" (departure).
QString getRMBWayItem(const QString &stage);
PayWay getRMBWayItem2();
// The same for a pre-authorisation.
QString getCreditWayItem();
CodeTransaction getCreditCodeTransaction();
PayWay getFuiouWayItem();

} // namespace LocalDBUtil
