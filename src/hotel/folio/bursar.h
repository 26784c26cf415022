#pragma once

#include "base/entity.h"
#include "base/record.h"

// Vouchers that transfer the hotel's daily amounts to its accounting program. BursarCode is a kind of voucher,
// BursarDef is one of its lines, and BursarItem is the accounting item that a line is posted to. `isHalt` is "T" if it
// is no longer in use.
struct BursarCode : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn)
    FIELD(QString, bsClass) // a code from the list "bursar_class_arr"
    FIELDS(QString, bsNo, isHalt, listOrder)
};

struct BursarDef : OperationInfo
{
    Q_GADGET
    FIELDS(QString, bsCode, remark, bsItem)
    FIELD(QString, dc) // "借" for debit, any other value for credit
    FIELDS(QString, dataSrc, dataClesses, isHalt, listOrder)
};

struct BursarItem : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, kind, dataSrc, dataClesses, isHalt, listOrder)
};
