#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// What the hotel hands to its accounts: a kind of voucher, its lines, and the items that these are posted to.
struct BursarCode : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn)
    FIELD(QString, bsClass) // of the list "bursar_class_arr"
    FIELDS(QString, , bsNo, isHalt, listOrder)
};

struct BursarDef : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , bsCode, remark, bsItem)
    FIELD(QString, dc) // "借" for debit, any other is credit
    FIELDS(QString, , dataSrc, dataClesses, isHalt, listOrder)
};

struct BursarItem : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn, kind, dataSrc, dataClesses, isHalt, listOrder)
};
