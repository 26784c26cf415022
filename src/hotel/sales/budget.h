#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// Budget figures by month or day. A period is "YYYY", "YYYYMM" or "YYYYMMDD".

// An item that the hotel defined, or a value of it.
struct BudgetEnter : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn)
    FIELD(QString, inputType) // "M" by month, "D" by day
    FIELD(QString, budgetDate)
    FIELD(Num, parentId) // 0 at the top
    FIELD(Num, value)
    FIELD(QString, isHalt)
    FIELD(Num, level)

    static BudgetEnter forCurrentHotel(); // of the one where the user works
};

// A value of an item of the daily report.
struct Budget : OperationInfo
{
    Q_GADGET
    FIELD(QString, budgetDate)
    FIELD(QString, category) // "rep_jour"
    FIELDS(QString, , item, targetCode)
    FIELD(QString, value, "0.00")
};

struct BudgetTarget : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn, unit)
};

// A row of the year's months or of a month's days.
struct BudgetDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, category) // "rep_jour", or "custom" for items of the hotel
    FIELDS(QString, , group, itemCode, item)
    FIELD(QString, targetCode) // of a custom item its inputType
    FIELD(QString, target)
    FIELDS(QString, , value1, value2, value3, value4, value5, value6, value7, value8, value9, value10, value11, value12)
    FIELDS(QString, , value13, value14, value15, value16, value17, value18, value19, value20, value21, value22, value23,
           value24, value25, value26, value27, value28, value29, value30, value31)

    Money total() const;
    bool isCustomItem() const { return category == u"custom"; }
    // One of its values, as it is stored: an item of the hotel in one way, one of the daily report in another.
    BudgetEnter toCustomValue(const QString &period, QByteArrayView field) const;
    Budget toReportValue(const QString &period, QByteArrayView field) const;
};

struct BudgetEnterItemDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, , id, hotelGroupId, hotelId)
    FIELDS(QString, , code, descript, descriptEn, inputType, budgetDate)
    FIELDS(Num, , parentId, value, level)
    FIELD(QList<BudgetEnterItemDto>, children)
};

struct BudgetEnterDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(BudgetEnter, parentBudgetEnter)
    FIELD(QList<BudgetEnterItemDto>, childrenList)
};
