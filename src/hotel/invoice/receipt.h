#pragma once

#include "base/entity.h"
#include "base/record.h"

// An entry in the hotel's list of the invoices that were issued for stays. The server calls an invoice a receipt.
// Amounts are decimal strings.
struct Receipt : OperationInfo
{
    Q_GADGET
    FIELDS(QString, accntType, accnt)
    FIELDS_WITH_DEFAULT(QString, "", companyId, companyName)
    static constexpr QLatin1String IssuedAtCheckOut{"1"}, IssuedInAdvance{"2"}, Voided{"3"}; // values of `sta`
    FIELD(QString, sta, "")
    FIELD(QString, flag, "")    // always "1"
    FIELD(QString, closeId, "") // number of the invoiced settlement, or "sum" for all settlements
    FIELD(QString, amount, "")
    FIELD(QString, orgAmount, "")                                      // amount of the invoiced settlement
    FIELDS_WITH_DEFAULT(QString, "", pcId, examineFlag, examineRemark) // for the server
    FIELD(QString, remark, "")
};

// A single invoice of a Receipt, with its number and amount.
struct ReceiptDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, id) // "-1" for a new one
    FIELDS(QString, receiptNo, amount, remark)
};
