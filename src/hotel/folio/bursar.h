#pragma once

#include "base/entity.h"
#include "base/record.h"

// Vouchers that transfer the hotel's daily amounts to its accounting program. BursarCode is a kind of voucher,
// BursarDef is one of its lines, and BursarItem is the accounting item that a line is posted to. `isHalt` is "T" if it
// is no longer in use, and `listOrder` is its place in lists.
struct BursarCode : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn)
    FIELD(QString, bsClass) // a code from the list "bursar_class_arr"
    FIELD(QString, bsNo)    // the voucher number for the accounting program
    FIELDS(QString, isHalt, listOrder)
};

struct BursarDef : OperationInfo
{
    Q_GADGET
    FIELD(QString, bsCode) // the kind of voucher that the line belongs to
    FIELD(QString, remark)
    FIELD(QString, bsItem)                // code of the accounting item
    FIELD(QString, dc)                    // "借" for debit, any other value for credit
    FIELDS(QString, dataSrc, dataClesses) // tell the server which amounts to add up
    FIELDS(QString, isHalt, listOrder)
};

struct BursarItem : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, kind)
    FIELDS(QString, dataSrc, dataClesses) // only used by the server
    FIELDS(QString, isHalt, listOrder)
};
