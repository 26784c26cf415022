#include "ui/dates/weekday_form.h"

#include "base/date_utils.h"
#include "hotel/price/price_setting.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QToolButton>

const WeekdayForm::Options WeekdayForm::defaultOptions{};

WeekdayForm::WeekdayForm(const DayFieldsFactory &fieldsOf, const Options &options)
{
    QList<FormField> formFields;
    for (qsizetype rowIndex = 0; rowIndex < 7; ++rowIndex) {
        DayRow line{int(options.firstRowWeekday + rowIndex) % 7};
        if (options.hasCheckBoxes) {
            line.checkBox = new QCheckBox;
            line.checkBox->setChecked(true);
        }
        auto *dayNameWidget = line.checkBox ? static_cast<QWidget *>(line.checkBox) : new QLabel;
        callNowAndOnLanguageChange(dayNameWidget, [dayNameWidget, day = line.day] {
            dayNameWidget->setProperty("text", DateUtils::getWeekNameOfDayNum(day));
        });
        line.date = new QLabel;
        setStyleClass(line.date, "muted");
        formFields += {{}, nullptr, line.date, {.captionWidget = dayNameWidget}};
        for (auto field : fieldsOf(line.day)) {
            field.rules.isBesidePreviousField = true;
            line.names += field.name;
            formFields += field;
        }
        auto *copyDownButton = new QToolButton;
        copyDownButton->setIcon(icon("down"));
        setTip(copyDownButton, "rates_copy_down");
        connect(copyDownButton, &QToolButton::clicked, this, [this, rowIndex] { copyToDaysBelow(rowIndex); });
        // The last row needs no button, because there are no days below it. But the space for the button remains, so
        // that all rows are aligned.
        auto buttonSizePolicy = copyDownButton->sizePolicy();
        buttonSizePolicy.setRetainSizeWhenHidden(true);
        copyDownButton->setSizePolicy(buttonSizePolicy);
        if (rowIndex == 6)
            copyDownButton->hide();
        formFields += {{}, nullptr, copyDownButton, {.isBesidePreviousField = true}};
        dayRows += line;
    }
    fields = new FieldTable(this, formFields);
    for (auto &line : dayRows)
        for (const auto &name : std::as_const(line.names))
            line.defaultValues += fields->value(name);
    auto form = fields->form();
    form->measures = {.paddingLeft = 0, .paddingTop = 0, .verticalGap = 4};
    form.attachTo(this);
    clear();
}

// Enter moves to the next input field, like Tab, but skips the other controls. In a checkbox, the user couldn't type a
// value. On a copy button, another Enter would overwrite the days below.
void WeekdayForm::keyPressEvent(QKeyEvent *event)
{
    QWidgetList inputFields;
    for (const auto &line : std::as_const(dayRows))
        for (const auto &name : line.names)
            if (auto *inputField = fields->control(name); !isLocked(inputField))
                inputFields += inputField;
    const auto focusedIndex = inputFields.indexOf(focusWidget());
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter || focusedIndex < 0 || focusedIndex + 1 == inputFields.size())
        QWidget::keyPressEvent(event);
    else if (!focusFirstInvalidField(inputFields[focusedIndex]))
        inputFields[focusedIndex + 1]->setFocus(Qt::TabFocusReason);
}

void WeekdayForm::clear()
{
    for (const auto &line : std::as_const(dayRows)) {
        if (line.checkBox) {
            line.checkBox->setEnabled(true);
            line.checkBox->setChecked(true);
        }
        resetDayRow(line);
    }
    fields->clearErrors();
}

void WeekdayForm::resetDayRow(const DayRow &line)
{
    for (qsizetype i = 0; i < line.names.size(); ++i)
        fields->set(line.names[i], line.defaultValues[i]);
}

void WeekdayForm::showDatesFrom(const QDateTime &day)
{
    for (const auto &line : std::as_const(dayRows))
        line.date->setText(DateUtils::format(findFirstDateWithWeekday(day, line.day), DateUtils::MM_DD));
}

void WeekdayForm::setAvailableDays(const QDate &begin, const QDate &end)
{
    QList<QDate> week;
    for (auto day = begin; day.isValid() && day <= end && week.size() < 7; day = day.addDays(1))
        week += day;
    setAvailableDays(week);
}

void WeekdayForm::setAvailableDays(const QList<QDate> &days)
{
    for (auto &line : dayRows) {
        const bool isAvailable =
            std::any_of(days.begin(), days.end(), [&](const QDate &day) { return day.dayOfWeek() % 7 == line.day; });
        if (line.checkBox->isEnabled())
            line.wasCheckedBeforeDisabling = line.checkBox->isChecked();
        line.checkBox->setChecked(isAvailable && line.wasCheckedBeforeDisabling);
        line.checkBox->setEnabled(isAvailable);
    }
}

void WeekdayForm::showRecord(const QVariant &record)
{
    for (const auto &line : std::as_const(dayRows))
        if (line.checkBox)
            line.checkBox->setChecked(std::any_of(line.names.begin(), line.names.end(), [&](const QByteArray &name) {
                return !value(record, name).toString().trimmed().isEmpty();
            }));
    fields->show(record);
    for (const auto &line : std::as_const(dayRows))
        if (line.checkBox && !line.checkBox->isChecked())
            resetDayRow(line); // shows the initial values, in case the user checks this day later
}

void WeekdayForm::copyToDaysBelow(qsizetype from)
{
    for (const auto &name : std::as_const(dayRows[from].names))
        if (focusFirstInvalidField(fields->control(name)))
            return;
    for (auto below = from + 1; below < dayRows.size(); ++below)
        for (qsizetype i = 0; i < dayRows[from].names.size(); ++i)
            fields->set(dayRows[below].names[i], fields->value(dayRows[from].names[i]));
}
