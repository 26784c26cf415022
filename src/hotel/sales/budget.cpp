#include "hotel/sales/budget.h"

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
