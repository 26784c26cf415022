#include "hotel/sales/budget.h"

#include "hotel/staff/session.h"

#include "moc_budget.cpp"

RECORDS(BudgetEnter, Budget, BudgetTarget, BudgetDto, BudgetEnterItemDto, BudgetEnterDto)

Money BudgetDto::total() const
{
    Money total = 0;
    for (const auto &field : RecordType::of<BudgetDto>().fields)
        if (field.name.startsWith("value")) // value1 ... value31
            total += Money(field.value(this).toDouble());
    return total;
}

BudgetEnter BudgetEnter::createRecordForCurrentHotel()
{
    BudgetEnter item;
    item.isHalt = "F";
    item.hotelGroupId = UserManager::getHotelGroupId();
    item.hotelId = UserManager::getHotelId();
    return item;
}

BudgetEnter BudgetDto::createValueRecordForCustomItem(const QString &period, QByteArrayView field) const
{
    auto record = BudgetEnter::createRecordForCurrentHotel();
    record.budgetDate = period;
    record.code = itemCode;
    record.descript = item;
    record.inputType = targetCode; // for such items, the row has the inputType in this field
    record.value = ::value(QVariant::fromValue(*this), field).toDouble();
    return record;
}

Budget BudgetDto::createValueRecordForDailyReportItem(const QString &period, QByteArrayView field) const
{
    Budget record;
    record.hotelGroupId = UserManager::getHotelGroupId();
    record.hotelId = UserManager::getHotelId();
    record.budgetDate = period;
    record.category = category;
    record.item = itemCode;
    record.targetCode = targetCode;
    record.value = ::value(QVariant::fromValue(*this), field).toString();
    return record;
}
