#include "hotel/sales/budget.h"

#include "hotel/staff/session.h"

#include "moc_budget.cpp"

RECORDS(BudgetEnter, Budget, BudgetTarget, BudgetDto, BudgetEnterItemDto, BudgetEnterDto)

Money BudgetDto::total() const
{
    Money total = 0;
    for (const auto &field : RecordType::of<BudgetDto>().fields)
        if (field.name.startsWith("value"))
            total += Money(field.value(this).toDouble());
    return total;
}

BudgetEnter BudgetEnter::forCurrentHotel()
{
    BudgetEnter item;
    item.isHalt = "F";
    item.hotelGroupId = UserManager::getHotelGroupId();
    item.hotelId = UserManager::getHotelId();
    return item;
}

BudgetEnter BudgetDto::toCustomValue(const QString &period, QByteArrayView field) const
{
    auto figure = BudgetEnter::forCurrentHotel();
    figure.budgetDate = period;
    figure.code = itemCode;
    figure.descript = item;
    figure.inputType = targetCode;
    figure.value = ::value(QVariant::fromValue(*this), field).toDouble();
    return figure;
}

Budget BudgetDto::toReportValue(const QString &period, QByteArrayView field) const
{
    Budget figure;
    figure.hotelGroupId = UserManager::getHotelGroupId();
    figure.hotelId = UserManager::getHotelId();
    figure.budgetDate = period;
    figure.category = category;
    figure.item = itemCode;
    figure.targetCode = targetCode;
    figure.value = ::value(QVariant::fromValue(*this), field).toString();
    return figure;
}
