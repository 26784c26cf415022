#include "screens/prices/adjust_periods.h"

#include "base/date_utils.h"
#include "ui/dates/date_field.h"
#include "ui/grids/grid.h"

CodeRatecodeDetailAdjustDataAdd::CodeRatecodeDetailAdjustDataAdd(const QList<CodeRatecodeDetailAdjustSub> &periods)
    : ResultPanel("rates_periods_title")
    , beginDate(new DateField)
    , endDate(new DateField)
    , list(new Grid({{"beginDate", "begin_date", 105, GridColumn::Text, "YYYY-MM-DD"},
                     {"endDate", "end_date", 105, GridColumn::Text, "YYYY-MM-DD"}}))
{
    list->setRows(periods);
    list->setFixedHeight(Theme::size(150));
    Column{Form{"begin_date", beginDate, br, "end_date", endDate},
           Row{pushButton("add_label", this, [this] { add(); }), pushButton("delete_label", this, [this] { remove(); }),
               stretch},
           list, okCancel([this] { finish(list->rows<CodeRatecodeDetailAdjustSub>()); })}
        .attachTo(content());
}

void CodeRatecodeDetailAdjustDataAdd::add()
{
    const auto begin = beginDate->selectedDate(), end = endDate->selectedDate();
    if (!checkFields({{beginDate, begin.isValid(), "rates_date_missing"},
                      {endDate, end.isValid(), "rates_date_missing"},
                      {endDate, !DateUtils::less(end, begin), "eff_ju_invalid"}}))
        return;
    auto periods = list->rows<CodeRatecodeDetailAdjustSub>();
    periods.emplaceBack();
    periods.last().beginDate = begin;
    periods.last().endDate = end;
    list->setRows(periods);
}

void CodeRatecodeDetailAdjustDataAdd::remove()
{
    if (const int row = list->currentIndex().row(); row >= 0)
        list->model()->removeRow(row);
}
