#include "ui/dates/weekday_rows.h"

#include "base/date_utils.h"
#include "hotel/price/price_setting.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QToolButton>

const WeekdayRows::Options WeekdayRows::defaultOptions{};

WeekdayRows::WeekdayRows(const Fields &fieldsOf, const Options &options)
{
    QList<FormField> formFields;
    for (qsizetype rowIndex = 0; rowIndex < 7; ++rowIndex) {
        DayRow line{int(options.firstRowWeekday + rowIndex) % 7};
        auto *dayNameWidget = options.hasBoxes ? static_cast<QWidget *>(line.box = new QCheckBox) : new QLabel;
        if (line.box)
            line.box->setChecked(true);
        followLanguage(dayNameWidget, [dayNameWidget, day = line.day] {
            dayNameWidget->setProperty("text", DateUtils::getWeekNameOfDayNum(day));
        });
        line.date = new QLabel;
        setStyleClass(line.date, "muted");
        formFields += {{}, nullptr, line.date, {.captionWidget = dayNameWidget}};
        for (auto field : fieldsOf(line.day)) {
            field.rules.sharesCaption = true;
            line.names += field.name;
            formFields += field;
        }
        auto *copyButton = new QToolButton;
        copyButton->setIcon(icon("down"));
        setTip(copyButton, "rates_copy_down");
        connect(copyButton, &QToolButton::clicked, this, [this, rowIndex] { copyToDaysBelow(rowIndex); });
        // The last row needs no button, because there are no days below it. But the space for the button remains, so
        // that all rows are aligned.
        auto policy = copyButton->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        copyButton->setSizePolicy(policy);
        if (rowIndex == 6)
            copyButton->hide();
        formFields += {{}, nullptr, copyButton, {.sharesCaption = true}};
        lines += line;
    }
    fields = new FieldTable(this, formFields);
    for (auto &line : lines)
        for (const auto &name : std::as_const(line.names))
            line.defaultValues += fields->value(name);
    auto form = fields->form();
    form->measures = {.paddingLeft = 0, .paddingTop = 0, .verticalGap = 4};
    form.attachTo(this);
    clear();
}

// Enter moves to the next input field, like Tab, but skips the other controls. In a checkbox, the user couldn't type a
// value. On a copy button, another Enter would overwrite the days below.
void WeekdayRows::keyPressEvent(QKeyEvent *event)
{
    QWidgetList inputFields;
    for (const auto &line : std::as_const(lines))
        for (const auto &name : line.names)
            if (auto *inputField = fields->control(name); !isLocked(inputField))
                inputFields += inputField;
    const auto focusedIndex = inputFields.indexOf(focusWidget());
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter || focusedIndex < 0 || focusedIndex + 1 == inputFields.size())
        QWidget::keyPressEvent(event);
    else if (!focusInvalidField(inputFields[focusedIndex]))
        inputFields[focusedIndex + 1]->setFocus(Qt::TabFocusReason);
}

void WeekdayRows::clear()
{
    for (const auto &line : std::as_const(lines)) {
        if (line.box) {
            line.box->setEnabled(true);
            line.box->setChecked(true);
        }
        resetFields(line);
    }
    fields->clearErrors();
}

void WeekdayRows::resetFields(const DayRow &line)
{
    for (qsizetype i = 0; i < line.names.size(); ++i)
        fields->set(line.names[i], line.defaultValues[i]);
}

void WeekdayRows::setFirstDate(const QDateTime &day)
{
    for (const auto &line : std::as_const(lines))
        line.date->setText(DateUtils::format(findFirstWeekday(day, line.day), DateUtils::MM_DD));
}

void WeekdayRows::setAvailableDays(const QDate &begin, const QDate &end)
{
    QList<QDate> week;
    for (auto day = begin; day.isValid() && day <= end && week.size() < 7; day = day.addDays(1))
        week += day;
    setAvailableDays(week);
}

void WeekdayRows::setAvailableDays(const QList<QDate> &days)
{
    for (auto &line : lines) {
        const bool isAvailable =
            std::any_of(days.begin(), days.end(), [&](const QDate &day) { return day.dayOfWeek() % 7 == line.day; });
        if (line.box->isEnabled())
            line.isCheckedByUser = line.box->isChecked();
        line.box->setChecked(isAvailable && line.isCheckedByUser);
        line.box->setEnabled(isAvailable);
    }
}

void WeekdayRows::showRow(const QVariant &record)
{
    for (const auto &line : std::as_const(lines))
        if (line.box)
            line.box->setChecked(std::any_of(line.names.begin(), line.names.end(), [&](const QByteArray &name) {
                return !value(record, name).toString().trimmed().isEmpty();
            }));
    fields->show(record);
    for (const auto &line : std::as_const(lines))
        if (line.box && !line.box->isChecked())
            resetFields(line); // shows the initial values, in case the user checks this day later
}

void WeekdayRows::copyToDaysBelow(qsizetype from)
{
    for (const auto &name : std::as_const(lines[from].names))
        if (focusInvalidField(fields->control(name)))
            return;
    for (auto below = from + 1; below < lines.size(); ++below)
        for (qsizetype i = 0; i < lines[from].names.size(); ++i)
            fields->set(lines[below].names[i], fields->value(lines[from].names[i]));
}
