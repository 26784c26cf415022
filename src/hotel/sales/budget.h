#pragma once

#include "base/entity.h"
#include "base/record.h"

// Planned values for months or days, such as the expected revenue. `budgetDate` is the period of a value: "YYYYMM" or
// "YYYYMMDD". For an item without a value, it is a year: "YYYY".

// A budget item that the hotel has defined itself, or the value of such an item for one period.
struct BudgetEnter : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn)
    static constexpr QLatin1String Monthly{"M"}, Daily{"D"}; // `inputType`: values are entered for months or for days
    FIELD(QString, inputType)
    FIELD(QString, budgetDate)
    FIELD(Num, parentId) // id of the item above this one in the tree; 0 for items at the top
    FIELD(Num, value)
    FIELD(QString, isHalt)
    FIELD(Num, level)

    static BudgetEnter createRecordForCurrentHotel();
};

// The planned value of an item from the daily report, for one period.
struct Budget : OperationInfo
{
    Q_GADGET
    FIELD(QString, budgetDate)
    FIELD(QString, category)          // "rep_jour", the daily report
    FIELDS(QString, item, targetCode) // codes of the item and of its BudgetTarget
    FIELD(QString, value, "0.00")
};

// What a budget value measures, such as revenue, and its unit.
struct BudgetTarget : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, unit)
};

// A row of the budget table. It has a value for each month of a year, or for each day of a month.
struct BudgetDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, category) // "rep_jour", or "custom" for items that the hotel has defined
    FIELD(QString, group)
    FIELDS(QString, itemCode, item) // code and name of the item
    FIELD(QString, targetCode)      // code of the BudgetTarget; for a custom item, its inputType
    FIELD(QString, target)          // name of the BudgetTarget
    FIELDS(QString, value1, value2, value3, value4, value5, value6, value7, value8, value9, value10, value11, value12)
    FIELDS(QString, value13, value14, value15, value16, value17, value18, value19, value20, value21, value22, value23,
           value24, value25, value26, value27, value28, value29, value30, value31)

    Money total() const;
    bool isCustomItem() const { return category == u"custom"; }
    // Return a record that saves a single value of this row. `field` is the name of the value, such as "value3". The
    // first function is for items that the hotel has defined, the second one for items of the daily report.
    BudgetEnter createValueRecordForCustomItem(const QString &period, QByteArrayView field) const;
    Budget createValueRecordForDailyReportItem(const QString &period, QByteArrayView field) const;
};

// An item in the tree of the items that the hotel has defined.
struct BudgetEnterItemDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, id, hotelGroupId, hotelId)
    FIELDS(QString, code, descript, descriptEn, inputType, budgetDate)
    FIELDS(Num, parentId, value, level)
    FIELD(QList<BudgetEnterItemDto>, children)
};

// An item at the top of that tree, and the items below it.
struct BudgetEnterDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(BudgetEnter, parentBudgetEnter)
    FIELD(QList<BudgetEnterItemDto>, childrenList)
};
