#include "screens/prices/days/adjust_periods.h"

#include "ui/dates/date_field.h"
#include "ui/forms/field_table.h"
#include "ui/grids/grid.h"

// The dialog for the additional periods of a price adjustment.
CodeRatecodeDetailAdjustDataAdd::CodeRatecodeDetailAdjustDataAdd(const QList<CodeRatecodeDetailAdjustSub> &periods)
    : DialogWithResult("rates_periods_title")
    , fields(new FieldTable(
          this, {{"beginDate", "begin_date", new DateField, FieldRules{.check = required("rates_date_missing")}},
                 {"endDate", "end_date", new DateField,
                  FieldRules{.check = required("rates_date_missing"),
                             .rangeStartField = {.field = "beginDate", .reversedRangeError = "eff_ju_invalid"}}}}))
    , periodGrid(new Grid({{"beginDate", "begin_date", 105}, {"endDate", "end_date", 105}}))
{
    fields->show(CodeRatecodeDetailAdjustSub());
    periodGrid->setRows(periods);
    periodGrid->setFixedHeight(Theme::size(150));
    Form periodForm{};
    fields->addFieldsToLayout(periodForm.get());
    Column{periodForm,
           Row{createPushButton("add_label", this, [this] { addPeriod(); }),
               createPushButton("delete_label", this, [this] { removeSelectedPeriod(); }), stretch},
           periodGrid,
           createOkCancelButtons([this] { closeWithResult(periodGrid->rows<CodeRatecodeDetailAdjustSub>()); })}
        .attachTo(content());
}

void CodeRatecodeDetailAdjustDataAdd::addPeriod()
{
    const auto addEnteredPeriod = [this](const CodeRatecodeDetailAdjustSub & /*original*/,
                                         const CodeRatecodeDetailAdjustSub &newPeriod) {
        // The first period of the adjustment isn't known here. It is compared when the adjustment is saved.
        auto periods = periodGrid->rows<CodeRatecodeDetailAdjustSub>();
        const auto overlapsNewPeriod = [&](const auto &period) { return periodsOverlap(newPeriod, period); };
        if (std::ranges::any_of(periods, overlapsNewPeriod)) {
            rejectField(fields->control("beginDate"), "rates_periods_overlap");
            return;
        }
        periods.append(newPeriod);
        periodGrid->setRows(periods);
    };
    FieldTable::submit<CodeRatecodeDetailAdjustSub>({fields}, {this, addEnteredPeriod});
}

void CodeRatecodeDetailAdjustDataAdd::removeSelectedPeriod()
{
    const int row = periodGrid->currentIndex().row();
    if (row >= 0)
        periodGrid->model()->removeRow(row);
}
