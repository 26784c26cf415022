#include "screens/prices/weekday_rows.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/price/price_setting.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/theme/icon.h"
#include "ui/theme/texts.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QToolButton>

WeekdayRows::WeekdayRows(bool hasOperations)
{
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setVerticalSpacing(Theme::size(4));
    grid->setColumnStretch(5, 1);
    for (int day = 0; day < 7; ++day) {
        auto &line = lines[size_t(day)];
        line = {new QCheckBox, new QLabel, hasOperations ? new QComboBox : nullptr, new NumericTextinput};
        followLanguage(line.cb, [cb = line.cb, day] { cb->setText(DateUtils::getWeekNameOfDayNum(day)); });
        setLook(line.lblDate, "muted");
        line.price->setFixedWidth(Theme::size(110));
        grid->addWidget(line.cb, day, 0);
        grid->addWidget(line.lblDate, day, 1);
        if (line.operation) {
            for (const auto *operation : {"+", "-", "x", "set"})
                line.operation->addItem(operation, operation);
            followLanguage(line.operation,
                           [list = line.operation] { list->setItemText(3, Language::text("rates_operation_set")); });
            grid->addWidget(line.operation, day, 2);
        }
        grid->addWidget(line.price, day, 3);
        connect(line.cb, &QCheckBox::toggled, line.price, &QWidget::setEnabled);
        if (day == 6)
            continue;
        auto *copy = new QToolButton;
        copy->setIcon(icon("down"));
        setTip(copy, "rates_copy_down");
        grid->addWidget(copy, day, 4);
        connect(copy, &QToolButton::clicked, this, [this, day] {
            const auto &from = lines[size_t(day)];
            for (auto below = size_t(day) + 1; below < lines.size(); ++below) {
                lines[below].price->setText(from.price->text());
                if (from.operation)
                    lines[below].operation->setCurrentIndex(from.operation->currentIndex());
            }
        });
    }
    clear();
}

void WeekdayRows::clear()
{
    for (const auto &line : lines) {
        line.cb->setChecked(true);
        line.price->setValue(0);
        if (line.operation)
            line.operation->setCurrentIndex(-1);
    }
}

void WeekdayRows::setStart(const QDateTime &day)
{
    for (size_t weekday = 0; weekday < lines.size(); ++weekday)
        lines[weekday].lblDate->setText(DateUtils::format(firstWeekday(day, int(weekday)), DateUtils::MM_DD));
}

void WeekdayRows::setOperable(bool on)
{
    for (const auto &line : lines) {
        line.operation->setEnabled(on);
        setLocked(line.price, "right", !on);
    }
}

std::array<WeekdayRows::Price, 7> WeekdayRows::prices() const
{
    std::array<Price, 7> prices;
    for (size_t day = 0; day < lines.size(); ++day)
        if (const auto &line = lines[day]; line.cb->isChecked())
            prices[day] = {line.operation ? line.operation->currentData().toString() : QString(), line.price->text()};
    return prices;
}

bool WeekdayRows::check()
{
    for (const auto &line : lines) {
        if (!line.cb->isChecked())
            continue;
        if (line.operation && line.operation->currentIndex() < 0)
            return refuseField(line.operation, "rates_operation_missing");
        if (line.price->text().isEmpty())
            return refuseField(line.price, "price_not_null");
    }
    return true;
}
