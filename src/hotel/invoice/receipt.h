#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// An invoice for a stay in the hotel's register. Amounts are decimal texts.
struct Receipt : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , accntType, accnt)
    FIELDS(QString, "", companyId, companyName)
    FIELD(QString, sta, "") // of the list "desc_acc_code_2271_arr"
    FIELD(QString, flag, "")
    FIELD(QString, closeId, "") // the settlement that it is for, or "sum" for all
    FIELDS(QString, "", amount, orgAmount, pcId, examineFlag, examineRemark, remark)
};

// The number of a receipt.
struct ReceiptDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, id) // "-1" for a new one
    FIELDS(QString, , receiptNo, amount, remark)
};
