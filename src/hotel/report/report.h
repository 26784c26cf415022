#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A report of the report centre.
struct ReportCenter : OperationInfo
{
    Q_GADGET
    FIELD(QString, code, QStringLiteral(""))
    FIELD(QString, aliasCode)
    FIELDS(QString, "", descript, descriptEn, repCategory, repType)
    FIELD(QString, repDefine)
    FIELD(QString, paramWin, QStringLiteral("")) // the dialog that asks for its parameters; empty: the general one
    FIELD(QString, remark)
    FIELD(QString, isSys, QStringLiteral("F"))
    FIELD(QString, isHalt)
    FIELD(Num, listOrder, 100)
    FIELDS(QString, "", allowAppcode, listSplit, licCode)
    FIELDS(QString, "F", isDispatch, isOrientation)
    FIELD(QString, countSql)
};

struct ReportCategory : OperationInfo
{
    Q_GADGET
    FIELDS(QString, "", code, descript, descriptEn)
    FIELDS(QString, "F", isSys, isHalt)
    FIELD(int, listOrder, 100)
    FIELD(QString, isDispatch, QStringLiteral("F"))
};

struct ReportExpressCode : OperationInfo
{
    Q_GADGET
    FIELD(QString, paramFormName)
    FIELDS(QString, "", code, descript, descriptEn)
    FIELDS(QString, "F", isSys, isHalt)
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
    FIELDS(QString, , reportCode, reportUser)
};

// A report in the list of those to be audited.
struct ReportAudit : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , reportCode, reportUser)
};

// The audit of a report for one business date.
struct RepAudit : OperationInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate)
    FIELD(Num, repId)
    FIELDS(QString, , repCode, repDescript, repDescriptEn)
    FIELD(QString, repAudit) // "T" passed, "N" not passed, anything else not audited yet
    FIELDS(QString, , repAuditRemark, auditUser)
    FIELD(QDateTime, auditDatetime)
};

// A report as it is looked at: what the server is asked with for each of its pages.
struct ReportRequest : Record
{
    Q_GADGET
    FIELDS(QString, , reportDescript, reportCode)
    FIELD(QVariant, paramMap) // none where nothing was asked
    FIELDS(QString, , listMetaCode, filterSql)
    FIELD(Num, hotelId)
};

// A line of the daily journal report.
struct RepJourHistoryCustom : EntityInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate)
    FIELDS(QString, , code, descript, descriptEn)
    FIELDS(Num, , day, month, year)
    FIELD(Num, rebateDay) // corrections of the three above
    FIELDS(Num, , rebateMonth, rebateYear)
    FIELD(QString, isShow)
    FIELD(int, listOrder)
};
