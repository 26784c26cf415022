#include "screens/prices/days/adjust_periods.h"

#include "ui/dates/date_field.h"
#include "ui/forms/field_table.h"
#include "ui/grids/grid.h"

CodeRatecodeDetailAdjustDataAdd::CodeRatecodeDetailAdjustDataAdd(const QList<CodeRatecodeDetailAdjustSub> &periods)
    : ResultPanel("rates_periods_title")
    , fields(new FieldTable(
          this, {{"beginDate", "begin_date", new DateField, FieldRules{.check = required("rates_date_missing")}},
                 {"endDate", "end_date", new DateField,
                  FieldRules{.check = required("rates_date_missing"), .rangeBegin = {"beginDate", "eff_ju_invalid"}}}}))
    , list(new Grid({{"beginDate", "begin_date", 105, GridColumn::Text, "YYYY-MM-DD"},
                     {"endDate", "end_date", 105, GridColumn::Text, "YYYY-MM-DD"}}))
{
    fields->show(CodeRatecodeDetailAdjustSub());
    list->setRows(periods);
    list->setFixedHeight(Theme::size(150));
    Form dates{};
    fields->addTo(dates.operator->());
    Column{dates,
           Row{pushButton("add_label", this, [this] { add(); }), pushButton("delete_label", this, [this] { remove(); }),
               stretch},
           list, okCancel([this] { finish(list->rows<CodeRatecodeDetailAdjustSub>()); })}
        .attachTo(content());
}

void CodeRatecodeDetailAdjustDataAdd::add()
{
    const auto appendPeriod = [this](const CodeRatecodeDetailAdjustSub &,
                                     const CodeRatecodeDetailAdjustSub &newPeriod) {
        auto periods = list->rows<CodeRatecodeDetailAdjustSub>();
        const auto overlapsNewPeriod = [&](const auto &period) { return periodsOverlap(newPeriod, period); };
        if (std::ranges::any_of(periods, overlapsNewPeriod))
            return void(rejectField(fields->control("beginDate"), "rates_periods_overlap"));
        periods.append(newPeriod);
        list->setRows(periods);
    };
    FieldTable::submit<CodeRatecodeDetailAdjustSub>({fields}, {this, appendPeriod});
}

void CodeRatecodeDetailAdjustDataAdd::remove()
{
    if (const int row = list->currentIndex().row(); row >= 0)
        list->model()->removeRow(row);
}
