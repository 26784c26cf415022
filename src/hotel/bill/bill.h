#pragma once

#include "base/entity.h"
#include "base/record.h"

// The printers that a workstation uses for one kind of bill.
struct BillPrinter : OperationInfo
{
    Q_GADGET
    FIELDS(QString, descript, descriptEn, stationCode, billCode, printer1, printer2, isHalt, listOrder)
};

// Makes a kind of bill available in one part of the program, its "scene": "RECEPT" is the check-in, "FO_BILL" a guest's
// account, and "AR_BILL" the account of a company that pays later.
struct BillSceneLink : OperationInfo
{
    Q_GADGET
    FIELDS(QString, sceneCode, billCode, isDefault, isHalt)
    FIELDS(int, listOrder, copies)
};

// A log entry for a bill that was printed through the device gateway.
struct BillPrintLog : OperationInfo
{
    Q_GADGET
    FIELDS(QString, billCode, billDataId, printCount)
};

inline constexpr QLatin1String chineseBillLanguage{"C"}; // a code of the table "language"

// A bill to show, print or sign.
struct BillView : Record
{
    Q_GADGET
    FIELDS(QString, billDataId, billCode, listMetaCode, filterSql)
    FIELD(QVariantMap, parameters)
    FIELD(QString, laguage) // the language; misspelled on the server, too
    FIELD(bool, immediatelyPrint, false)
    FIELD(int, printCount, 1)
    FIELD(bool, signNow, false)
    QString name; // not sent to the server
};
