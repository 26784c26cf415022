#pragma once

#include "base/entity.h"
#include "base/record.h"

// A report that the hotel can create: its names and its definition.
struct ReportCenter : OperationInfo
{
    Q_GADGET
    FIELD(QString, code, QStringLiteral(""))
    FIELD(QString, aliasCode) // number that users see instead of `code`
    FIELDS_WITH_DEFAULT(QString, "", descript, descriptEn, repCategory, repType)
    FIELD(QString, repDefine) // the definition: a script or XML
    // Dialog in which the user enters the parameters; empty for the standard dialog.
    FIELD(QString, paramWin, QStringLiteral(""))
    FIELD(QString, remark)
    FIELD(QString, isSys, QStringLiteral("F")) // "T" if users can't change the report
    FIELD(QString, isHalt)                     // "T" if the report can't be used any more
    FIELD(Num, listOrder, 100)
    // This program only passes on the remaining fields.
    FIELDS_WITH_DEFAULT(QString, "", allowAppcode, listSplit, licCode)
    FIELDS_WITH_DEFAULT(QString, "F", isDispatch, isOrientation)
    FIELD(QString, countSql)
};

// A category of reports in the list of all reports. ReportCenter::repCategory contains its code.
struct ReportCategory : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    FIELDS_WITH_DEFAULT(QString, "F", isSys, isHalt)
    FIELD(int, listOrder, 100)
    FIELD(QString, isDispatch, QStringLiteral("F"))
};

// Not used by this program.
struct ReportExpressCode : OperationInfo
{
    Q_GADGET
    FIELD(QString, paramFormName)
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    FIELDS_WITH_DEFAULT(QString, "F", isSys, isHalt)
    FIELD(int, listOrder, 100)
    FIELD(QString, isDispatch, QStringLiteral("F"))
};

// A report that is printed at the end of a shift, and the number of its copies.
struct ReportExpressDefine : OperationInfo
{
    Q_GADGET
    FIELD(QString, reportCode, QStringLiteral(""))
    FIELD(int, printNum)
    FIELD(QString, isHalt, QStringLiteral("F"))
    FIELD(int, listOrder, 100)
    FIELD(QString, categoryCode) // such as "EXP_RM" for reports about rooms
    FIELD(QString, isDispatch, QStringLiteral("F"))
};

// A report in a user's own list.
struct ReportMy : OperationInfo
{
    Q_GADGET
    FIELDS(QString, reportCode, reportUser)
};

// Marks a report as one that has to be audited every day.
struct ReportAudit : OperationInfo
{
    Q_GADGET
    FIELDS(QString, reportCode, reportUser)
};

// The result of auditing a report for one business date.
struct RepAudit : OperationInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate)
    FIELD(Num, repId)
    FIELDS(QString, repCode, repDescript, repDescriptEn)
    FIELD(QString, repAudit) // "T" approved, "N" refused; not audited yet if it has any other value
    FIELDS(QString, repAuditRemark, auditUser)
    FIELD(QDateTime, auditDatetime)
};

// Defines a report and its data, for requesting its pages from the server.
struct ReportRequest : Record
{
    Q_GADGET
    FIELDS(QString, reportDescript, reportCode)
    FIELD(QVariant, paramMap)                // unset if the report has no parameters
    FIELDS(QString, listMetaCode, filterSql) // the server's list that provides the rows, and an SQL condition for it
    FIELD(Num, hotelId)
};

// A line of the report about a business day, with the values of that day, its month and its year.
struct RepJourHistoryCustom : EntityInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate)
    FIELDS(QString, code, descript, descriptEn)
    FIELDS(Num, day, month, year)
    FIELD(Num, rebateDay) // the user's corrections of `day`, `month` and `year`
    FIELDS(Num, rebateMonth, rebateYear)
    FIELD(QString, isShow)
    FIELD(int, listOrder)
};
