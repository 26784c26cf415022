#pragma once

#include "base/entity.h"

// A bill that the device gateway printed.
struct BillPrintLog : OperationInfo
{
    Q_GADGET
    FIELD(QString, billCode)
    FIELD(QString, billDataId)
    FIELD(QString, printCount)
};
