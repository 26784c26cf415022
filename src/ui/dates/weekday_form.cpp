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

// Returns a form field without a name, which the form doesn't save.
static FormField createUnsavedField(QWidget *control, const FieldRules &rules)
{
    return {.name = {}, .caption = nullptr, .control = control, .rules = rules};
}

WeekdayForm::WeekdayForm(const DayFieldsFactory &createDayFields, const Options &options)
{
    QList<FormField> formFields;
    for (qsizetype rowIndex = 0; rowIndex < 7; ++rowIndex) {
        DayRow row{int(options.firstRowWeekday + rowIndex) % 7};
        if (options.hasCheckBoxes) {
            row.checkBox = new QCheckBox;
            row.checkBox->setChecked(true);
        }
        row.date = new QLabel;
        setStyleClass(row.date, "muted");
        // If the row has a checkbox, its fields share it: while it is unticked, they aren't saved.
        formFields += createUnsavedField(row.date, {.captionWidget = createDayNameWidget(row)});
        for (auto field : createDayFields(row.weekday)) {
            field.rules.isBesidePreviousField = true;
            row.fieldNames += field.name;
            formFields += field;
        }
        formFields += createUnsavedField(createCopyDownButton(rowIndex), {.isBesidePreviousField = true});
        dayRows += row;
    }
    fields = new FieldTable(this, formFields);
    for (auto &row : dayRows)
        for (const auto &name : std::as_const(row.fieldNames))
            row.defaultValues += fields->value(name);
    auto form = fields->form();
    form->measures = {.paddingLeft = 0, .paddingTop = 0, .verticalGap = 4};
    form.attachTo(this);
    clear();
}

// Returns the checkbox of the row, which also shows the name of the day. Without checkboxes, returns a label.
QWidget *WeekdayForm::createDayNameWidget(const DayRow &row) const
{
    auto *dayNameWidget = row.checkBox ? static_cast<QWidget *>(row.checkBox) : new QLabel;
    callNowAndOnLanguageChange(dayNameWidget, [dayNameWidget, weekday = row.weekday] {
        dayNameWidget->setProperty("text", DateUtils::getWeekNameOfDayNum(weekday)); // both classes have it
    });
    return dayNameWidget;
}

QWidget *WeekdayForm::createCopyDownButton(qsizetype rowIndex)
{
    auto *copyDownButton = new QToolButton;
    copyDownButton->setIcon(icon("down"));
    setTip(copyDownButton, "rates_copy_down");
    connect(copyDownButton, &QToolButton::clicked, this, [this, rowIndex] { copyToDaysBelow(rowIndex); });
    // The last row needs no button, because there are no days below it. But the space for the button remains, so that
    // all rows are aligned.
    auto buttonSizePolicy = copyDownButton->sizePolicy();
    buttonSizePolicy.setRetainSizeWhenHidden(true);
    copyDownButton->setSizePolicy(buttonSizePolicy);
    const bool isLastRow = rowIndex == 6;
    if (isLastRow)
        copyDownButton->hide();
    return copyDownButton;
}

// Enter moves to the next input field, like Tab, but skips the other controls. In a checkbox, the user couldn't type a
// value. On a copy button, another Enter would overwrite the days below.
void WeekdayForm::keyPressEvent(QKeyEvent *event)
{
    QWidgetList inputFields;
    for (const auto &row : std::as_const(dayRows))
        for (const auto &name : row.fieldNames)
            if (auto *inputField = fields->control(name); !isLocked(inputField))
                inputFields += inputField;
    const auto focusedIndex = inputFields.indexOf(focusWidget());
    const bool hasNextField = focusedIndex >= 0 && focusedIndex + 1 < inputFields.size();
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter || !hasNextField) {
        QWidget::keyPressEvent(event);
        return;
    }
    const bool isInvalid = focusFirstInvalidField(inputFields[focusedIndex]);
    if (!isInvalid)
        inputFields[focusedIndex + 1]->setFocus(Qt::TabFocusReason);
}

void WeekdayForm::clear()
{
    for (const auto &row : std::as_const(dayRows)) {
        if (row.checkBox) {
            row.checkBox->setEnabled(true);
            row.checkBox->setChecked(true);
        }
        resetDayRow(row);
    }
    fields->clearErrors();
}

void WeekdayForm::resetDayRow(const DayRow &row)
{
    for (qsizetype i = 0; i < row.fieldNames.size(); ++i)
        fields->set(row.fieldNames[i], row.defaultValues[i]);
}

void WeekdayForm::showDatesFrom(const QDateTime &day)
{
    for (const auto &row : std::as_const(dayRows))
        row.date->setText(DateUtils::format(findFirstDateWithWeekday(day, row.weekday), DateUtils::MM_DD));
}

void WeekdayForm::setAvailableDays(const QDate &begin, const QDate &end)
{
    QList<QDate> firstWeek; // any seven days contain all weekdays
    for (auto day = begin; day.isValid() && day <= end && firstWeek.size() < 7; day = day.addDays(1))
        firstWeek += day;
    setAvailableDays(firstWeek);
}

void WeekdayForm::setAvailableDays(const QList<QDate> &days)
{
    for (auto &row : dayRows) {
        const bool isAvailable =
            std::any_of(days.begin(), days.end(), [&](const QDate &day) { return day.dayOfWeek() % 7 == row.weekday; });
        if (row.checkBox->isEnabled()) // otherwise, an earlier call has stored what the user had selected
            row.wasCheckedBeforeDisabling = row.checkBox->isChecked();
        row.checkBox->setChecked(isAvailable && row.wasCheckedBeforeDisabling);
        row.checkBox->setEnabled(isAvailable);
    }
}

void WeekdayForm::showRecord(const QVariant &record)
{
    const auto hasValue = [&](const QByteArray &name) { return !value(record, name).toString().trimmed().isEmpty(); };
    for (const auto &row : std::as_const(dayRows))
        if (row.checkBox)
            row.checkBox->setChecked(std::any_of(row.fieldNames.begin(), row.fieldNames.end(), hasValue));
    fields->show(record);
    for (const auto &row : std::as_const(dayRows))
        if (row.checkBox && !row.checkBox->isChecked())
            resetDayRow(row); // shows the initial values, in case the user checks this day later
}

void WeekdayForm::copyToDaysBelow(qsizetype rowIndex)
{
    const auto &copiedFields = std::as_const(dayRows)[rowIndex].fieldNames;
    for (const auto &name : copiedFields) {
        const bool isInvalid = focusFirstInvalidField(fields->control(name));
        if (isInvalid)
            return;
    }
    for (auto below = rowIndex + 1; below < dayRows.size(); ++below)
        for (qsizetype i = 0; i < copiedFields.size(); ++i)
            fields->set(dayRows[below].fieldNames[i], fields->value(copiedFields[i]));
}
