#pragma once

#include "ui/forms/field_table.h"

class QCheckBox;
class QLabel;

// A form with a row for each weekday. A row has a checkbox, the next date of this weekday, input fields, and a button
// that copies their values to the days below. The input fields are part of a FieldTable, and have the names of the
// record's fields. If a day is unchecked, its fields are neither validated nor saved.
//
//     weekdays = new WeekdayForm([](int day) -> QList<FormField> {              // 0 is Sunday
//         const auto name = "w" + QByteArray::number(day);
//         return {{name + "Num", noCaption, new NumericTextinput({.floatFigure = 0})},
//                 {name + "Open", noCaption, new ChoiceBox({{"T", "quota_open"}, {"F", "quota_closed"}})}};
//     }, {.firstRowWeekday = 1});
//     weekdays->setAvailableDays(begin, end);
//
// To embed the rows in another form, give their field the rule FieldRules{.innerForm = weekdays->fields}.
class WeekdayForm : public QWidget
{
    Q_OBJECT

public:
    using DayFieldsFactory = std::function<QList<FormField>(int day)>;
    struct Options
    {
        int firstRowWeekday = 0;   // the weekday of the first row; 0 is Sunday
        bool hasCheckBoxes = true; // without checkboxes, the fields of all days are saved
    };
    static const Options defaultOptions; // `= {}` doesn't compile for a struct that is declared in the same class
    explicit WeekdayForm(const DayFieldsFactory &createDayFields, const Options &options = defaultOptions);

    FieldTable *fields;

    // Checks all days and restores their initial values.
    void clear();
    // Shows in each row the next date of its weekday, beginning with `day`.
    void showDatesFrom(const QDateTime &day);
    // Disables weekdays that don't occur between these days, for example if the range is shorter than a week. If a
    // weekday is enabled again, it is checked unless the user has unchecked it before. Needs a form with checkboxes.
    void setAvailableDays(const QDate &begin, const QDate &end);
    void setAvailableDays(const QList<QDate> &days);

    // Shows the values of the record. Checks the days for which the record has a value, and unchecks the others.
    void showRecord(const QVariant &record);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct DayRow
    {
        int weekday = 0; // 0 is Sunday
        QCheckBox *checkBox = nullptr;
        QLabel *date = nullptr;
        QList<QByteArray> fieldNames{};
        QVariantList defaultValues{};
        bool wasCheckedBeforeDisabling = true; // whether the user had checked the day before it was disabled
    };
    QWidget *createDayNameWidget(const DayRow &row) const;
    QWidget *createCopyDownButton(qsizetype rowIndex);
    void resetDayRow(const DayRow &row);
    void copyToDaysBelow(qsizetype rowIndex);

    QList<DayRow> dayRows;
};
