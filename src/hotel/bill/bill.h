#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// The printers that a workstation prints a kind of bill on.
struct BillPrinter : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , descript, descriptEn, stationCode, billCode, printer1, printer2, isHalt, listOrder)
};

// A kind of bill that is offered in a scene: "RECEPT" at the check-in, "FO_BILL" for a folio, "AR_BILL" for a
// receivable account.
struct BillSceneLink : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , sceneCode, billCode, isDefault, isHalt)
    FIELDS(int, , listOrder, copies)
};

// A bill that the device gateway printed.
struct BillPrintLog : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , billCode, billDataId, printCount)
};

// A bill to look at, and what is to be done with it at once.
struct BillView : Record
{
    Q_GADGET
    FIELDS(QString, , billDataId, billCode, listMetaCode, filterSql)
    FIELD(QVariantMap, parameters)
    FIELD(QString, laguage) // so the server's clients call it
    FIELD(bool, immediatelyPrint, false)
    FIELD(int, printCount, 1)
    FIELD(bool, signNow, false)
    QString name; // stays on the workstation
};
