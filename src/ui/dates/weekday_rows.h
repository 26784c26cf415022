#pragma once

#include "ui/forms/field_table.h"

class QCheckBox;
class QLabel;

// A line for each weekday: whether it takes part, its next date, and what holds on it, which can be copied to the days
// below. The fields are those of a FieldTable, named as in the record; a day without a tick is neither checked nor in
// the record.
//
//     weekdays = new WeekdayRows([](int day) -> QList<FormField> {              // 0 is Sunday
//         const auto name = "w" + QByteArray::number(day);
//         return {{name + "Num", nullptr, new NumericTextinput({.floatFigure = 0})},
//                 {name + "Open", nullptr, new ChoiceBox({{"T", "quota_open"}, {"F", "quota_closed"}})}};
//     }, {.first = 1});
//     weekdays->offer(begin, end);
//
// In another form its field has FieldRules{.form = weekdays->fields}.
class WeekdayRows : public QWidget
{
    Q_OBJECT

public:
    using Fields = std::function<QList<FormField>(int day)>;
    struct Options
    {
        int first = 0;        // the day at the top
        bool hasBoxes = true; // else all days take part
    };
    static const Options defaultOptions;
    explicit WeekdayRows(const Fields &fieldsOf, const Options &options = defaultOptions);

    FieldTable *fields;

    // All days ticked, and what their fields were made with.
    void clear();
    // Shows the next date of each weekday.
    void setStart(const QDateTime &day);
    // Only weekdays that lie in these days can take part; who left one out needn't do it again.
    void setAvailableDays(const QDate &begin, const QDate &end);
    void setAvailableDays(const QList<QDate> &days);

    // Ticks the days that the record says something about.
    template <class T>
    void show(const T &record)
    {
        showRow(QVariant::fromValue(record));
    }

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct Line
    {
        int day = 0;
        QCheckBox *box = nullptr;
        QLabel *date = nullptr;
        QList<QByteArray> names{};
        QVariantList defaultValues{};
        bool isCheckedByUser = true; // as somebody left it, while it can't take part
    };
    void showRow(const QVariant &record);
    void resetFields(const Line &line);
    void copyDown(qsizetype from);

    QList<Line> lines;
};
