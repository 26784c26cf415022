#pragma once

#include "base/entity.h"

// A report of the report centre.
struct ReportCenter : OperationInfo
{
    Q_GADGET
    FIELD(QString, code, QStringLiteral(""))
    FIELD(QString, aliasCode)
    FIELD(QString, descript, QStringLiteral(""))
    FIELD(QString, descriptEn, QStringLiteral(""))
    FIELD(QString, repCategory, QStringLiteral(""))
    FIELD(QString, repType, QStringLiteral(""))
    FIELD(QString, repDefine)
    FIELD(QString, paramWin, QStringLiteral("")) // the dialog that asks for its parameters; empty: the general one
    FIELD(QString, remark)
    FIELD(QString, isSys, QStringLiteral("F"))
    FIELD(QString, isHalt)
    FIELD(Num, listOrder, 100)
    FIELD(QString, allowAppcode, QStringLiteral(""))
    FIELD(QString, listSplit, QStringLiteral(""))
    FIELD(QString, isDispatch, QStringLiteral("F"))
    FIELD(QString, isOrientation, QStringLiteral("F"))
    FIELD(QString, countSql)
    FIELD(QString, licCode)
};

struct ReportCategory : OperationInfo
{
    Q_GADGET
    FIELD(QString, code, QStringLiteral(""))
    FIELD(QString, descript, QStringLiteral(""))
    FIELD(QString, descriptEn, QStringLiteral(""))
    FIELD(QString, isSys, QStringLiteral("F"))
    FIELD(QString, isHalt, QStringLiteral("F"))
    FIELD(int, listOrder, 100)
    FIELD(QString, isDispatch, QStringLiteral("F"))
};

struct ReportExpressCode : OperationInfo
{
    Q_GADGET
    FIELD(QString, paramFormName)
    FIELD(QString, code, QStringLiteral(""))
    FIELD(QString, descript, QStringLiteral(""))
    FIELD(QString, descriptEn, QStringLiteral(""))
    FIELD(QString, isSys, QStringLiteral("F"))
    FIELD(QString, isHalt, QStringLiteral("F"))
    FIELD(int, listOrder, 100)
    FIELD(QString, isDispatch, QStringLiteral("F"))
};

struct ReportExpressDefine : OperationInfo
{
    Q_GADGET
    FIELD(QString, reportCode, QStringLiteral(""))
    FIELD(int, printNum)
    FIELD(QString, isHalt, QStringLiteral("F"))
    FIELD(int, listOrder, 100)
    FIELD(QString, categoryCode)
    FIELD(QString, isDispatch, QStringLiteral("F"))
};

// A report in a user's own list.
struct ReportMy : OperationInfo
{
    Q_GADGET
    FIELD(QString, reportCode)
    FIELD(QString, reportUser)
};

// A report in the list of those to be audited.
struct ReportAudit : OperationInfo
{
    Q_GADGET
    FIELD(QString, reportCode)
    FIELD(QString, reportUser)
};

// The audit of a report for one business date.
struct RepAudit : OperationInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate)
    FIELD(Num, repId)
    FIELD(QString, repCode)
    FIELD(QString, repDescript)
    FIELD(QString, repDescriptEn)
    FIELD(QString, repAudit) // "T" passed, "N" not passed, anything else not audited yet
    FIELD(QString, repAuditRemark)
    FIELD(QString, auditUser)
    FIELD(QDateTime, auditDatetime)
};

// A line of the daily journal report.
struct RepJourHistoryCustom : EntityInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate)
    FIELD(QString, code)
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(Num, day)
    FIELD(Num, month)
    FIELD(Num, year)
    FIELD(Num, rebateDay) // corrections of the three above
    FIELD(Num, rebateMonth)
    FIELD(Num, rebateYear)
    FIELD(QString, isShow)
    FIELD(int, listOrder)
};
