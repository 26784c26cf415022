#pragma once

#include "base/entity.h"
#include "base/record.h"

// The printers that a workstation uses for one kind of bill.
struct BillPrinter : OperationInfo
{
    Q_GADGET
    FIELDS(QString, descript, descriptEn, stationCode, billCode, printer1, printer2)
    FIELD(QString, isHalt) // "T" if the entry isn't used any more
    FIELD(QString, listOrder)
};

// Makes a kind of bill available in one part of the program, its "scene": "RECEPT" is the check-in, "FO_BILL" a guest's
// account, and "AR_BILL" the account of a company that pays later.
struct BillSceneLink : OperationInfo
{
    Q_GADGET
    FIELDS(QString, sceneCode, billCode, isDefault)
    FIELD(QString, isHalt) // "T" if the entry isn't used any more
    FIELDS(int, listOrder, copies)
};

// A log entry for a bill that was printed through the device gateway.
struct BillPrintLog : OperationInfo
{
    Q_GADGET
    FIELD(QString, billCode)
    FIELD(QString, billDataId) // id of the record that the bill is about, such as a stay
    FIELD(QString, printCount)
};

inline constexpr QLatin1String chineseBillLanguage{"C"}; // a code of the table "language"

// A bill to show, print or sign.
struct BillView : Record
{
    Q_GADGET
    FIELD(QString, billDataId)   // id of the record that the bill is about, such as a stay
    FIELD(QString, billCode)     // kind of bill
    FIELD(QString, listMetaCode) // code of the server's list that contains the lines of the bill
    FIELD(QString, filterSql)    // SQL condition that selects these lines
    FIELD(QVariantMap, parameters)
    FIELD(QString, laguage) // the language; misspelled on the server, too
    FIELD(bool, immediatelyPrint, false)
    FIELD(int, printCount, 1)
    FIELD(bool, signNow, false) // whether the guest signs the bill as soon as it is shown
    QString name;               // not sent to the server
};
