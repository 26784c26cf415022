#pragma once

#include "base/entity.h"
#include "base/record.h"

// One of the server's jobs that run, one after the other, when the business day is closed or its reports are computed
// again.
struct AuditProcess : OperationInfo
{
    Q_GADGET
    FIELD(QString, execType, "A") // not used by this program
    FIELD(int, execOrder)
    FIELDS_WITH_DEFAULT(QString, "", descript, descriptEn, execServiceName, execMethodName, execScript)
    FIELD(QDateTime, startTime)
    FIELD(int, duration)    // how long the process took, in seconds
    FIELD(int, durationPre) // how long it will probably take; in the reply after it has run, how long it took
    FIELD(QString, moduCode, "")
    FIELDS_WITH_DEFAULT(QString, "F", isDone, isRebuild, isHalt)
};

// A step before the business day is closed: the user checks records, such as guests who should have left.
struct AuditStep : OperationInfo
{
    Q_GADGET
    FIELD(int, execOrder)
    FIELDS_WITH_DEFAULT(QString, "", descript, descriptEn)
    FIELDS_WITH_DEFAULT(QString, "", winName, winParm) // screen that shows the records, and its parameter
    FIELDS_WITH_DEFAULT(QString, "", countScript, countServiceName, countMethodName) // how the server counts them
    FIELD(int, countNum) // number of records that still have to be checked
    FIELD(QDateTime, startTime)
    FIELDS_WITH_DEFAULT(QString, "F", isDone, isHalt)
    FIELD(QString, isMustZero, "F") // "T" if the day can't be closed until `countNum` is 0
};

// The steps to do before the business day is closed, and whether this workstation can close it.
struct AuditResultDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")

public: // Q_GADGET ends with a private section
    // Values of `flag`: this workstation can close the day, another workstation is closing it, or there is no day to
    // close.
    static constexpr QLatin1String OWNER{"OWNER"}, OTHER{"OTHER"}, EMPTY{"EMPTY"};
    FIELD(QString, flag)
    FIELD(QList<AuditStep>, auditSteps)
    FIELD(QString, message)
};

// An accounting month, which may differ from the calendar month.
struct BizMonth : OperationInfo
{
    Q_GADGET
    FIELDS(int, bizYear, bizMonth)
    FIELDS(QDateTime, beginDate, endDate)
    FIELD(int, dayNum)
    FIELD(QString, remark)
};

// The figures of the debit and credit report, as decimal strings. Most of them are parameters of the report with the
// same names.
struct JieDaiDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, HQ1, HQ2, HQ3, HQ4, HQ5, HQ6, HQ7, HQ8)
    FIELDS(QString, HJ1, HJ2, HJ3, HJ4, HJ5, HJ6, HJ7, HJ8)
    FIELDS(QString, HC1, HC2, HC3, HC4, HC5, HC6, HC7, HC8)
    FIELDS(QString, HP1, HP2, HP3, HP4, HP5, HP6, HP7, HP8)
    FIELDS(QString, B1, B2, B3, B4, B5)
    FIELDS(QString, A1, A2, A3, A4, A5)
    FIELDS(QString, C1, C2, C3, C4, C5)
    FIELDS(QString, B11, B12, B13, B21, B22, B23, B31, B32, B33)
    FIELDS(QString, A11, A12, A13, A21, A22, A23)
    FIELDS(QString, OP1, OP2, OP3, OP4, OP5, OP6, OP7, OP8)
    FIELDS(QString, D1, D2, D3, D4, D5, K1)
};
