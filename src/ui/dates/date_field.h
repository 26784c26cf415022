#pragma once

#include "ui/dates/date_mask.h"
#include "ui/dates/date_pads.h"
#include "ui/fields/drop_field.h"

#include <QProperty>

class DateTimeInput;
class TimeChooser;

// What the fields for dates and times have in common: a value that is typed into a mask or picked below.
//
// The value changes when the user typed something else or picked something, which changed() reports once, or when the
// program sets it. A text that is no date leaves the field empty, which it says; one that is no hour stays until it is
// put right, and the value is the one before meanwhile.
class MaskedField : public DropField
{
    Q_OBJECT
    Q_PROPERTY(QDateTime selectedDate READ selectedDate WRITE setSelectedDate NOTIFY selectedDateChanged USER true)
    Q_PROPERTY(QString fault READ fault)

public:
    // What stands in the field, also while it is being typed; as long as that is no date, the one before it.
    QDateTime selectedDate() const;
    // Why the text is no hour.
    QString fault() const;
    // Keeps the minute, and the second where the format shows it.
    void setSelectedDate(const QDateTime &date);

    QString formatString() const;
    void setFormatString(const QString &format);

    // In place of the format, for fields that write or read in another way.
    void setLabelFunction(const std::function<QString(const QDateTime &date)> &function);
    std::function<QDateTime(const QDateTime &base, const QString &text, const QString &format)> parseFunction;
    // Whether the digits of the year, which comes first, were typed, all of them and no others.
    bool isOnlyYearTyped() const;

Q_SIGNALS:
    void selectedDateChanged();

protected:
    MaskedField(const QString &format, const DropPolicy &policy, QWidget *parent);

    bool keyPress(QKeyEvent *event) override;
    void fillPanel() override;
    bool commitBeforeCommand(const QKeyEvent &) override { return commitTypedDate(false); }
    void commitText() override { commitTypedDate(true); }

    // The panel shows the value; nothing is reported.
    virtual void showInPanel(const QDateTime &date) = 0;
    // The value after this key in the open panel, or nothing when the panel has no use for it.
    virtual std::optional<QDateTime> handlePanelKey(int key) = 0;
    // The user's choice.
    void applyUserValue(const QDateTime &date);

private:
    QDateTime parseTypedDate() const;
    bool isCleared() const;
    // Takes what was typed. False when that is no date, which stays only until the field is left.
    bool commitTypedDate(bool leaving);

    DateTimeInput *const input;
    const QString defaultFormat;
    std::function<QString(const QDateTime &date)> labelFunction;
    QDateTime value;
    QDateTime previousValue; // which a refused text has emptied
    bool isEdited = false;
};

// A date with days to pick from below it.
class DayField : public MaskedField
{
    Q_OBJECT

protected:
    explicit DayField(QWidget *parent, DropPolicy::Button button = DropPolicy::Toggles);
    virtual DayPad *makePad() = 0;
    DayPad *pad = nullptr;

    void showInPanel(const QDateTime &date) override { pad->setSelectedDate(date.date()); }

private:
    QWidget *makePanel() override;
    std::optional<QDateTime> handlePanelKey(int key) override;
    QDateTime toDateTime(QDate day) const;
};

// With a calendar; in a form:
//     Form{"arr_date", arrival = new DateField, br, "dep_date", departure = new DateField}
//     departure->selectableRange.rangeStart = arrival->selectedDate().date();
// The calendar offers no other days, but they can be typed; screens check what they get.
class DateField : public DayField, public DatePadRules
{
    Q_OBJECT

public:
    explicit DateField(QWidget *parent = nullptr)
        : DayField(parent)
    {}

    // Shows the hotel's day, and tomorrow the next one, unless the user has chosen another.
    void followBizDate();

    // What is blank or zero in the text comes from the base.
    static QDateTime stringToDate(const QDateTime &base, const QString &text, const QString &format);
    static QString dateToString(const QDateTime &date, const QString &format);

protected:
    DayPad *makePad() override { return new DatePad(this); }

private:
    QPropertyNotifier bizDate;
};

// Of somebody who is grown up, most likely, and born by now.
DateField *makeBirthdayField();

// With a list of the next days. A day that is picked once more is reported again.
class RangeDateField : public DayField
{
    Q_OBJECT

public:
    explicit RangeDateField(QWidget *parent = nullptr);

    QDate startDate; // the first day that the list offers; today unless it is set
    int days = 90;

protected:
    DayPad *makePad() override;
    void fillPanel() override;
};

// Hour and minute, with a clock below. The day is the one that the value had, or today.
class TimeField : public MaskedField
{
    Q_OBJECT

public:
    explicit TimeField(QWidget *parent = nullptr);

private:
    QWidget *makePanel() override;
    void showInPanel(const QDateTime &date) override;
    std::optional<QDateTime> handlePanelKey(int key) override;
    QDateTime withTime(QTime time) const;

    TimeChooser *chooser = nullptr;
};

// Changes the dates of a column: {.field = "arr", .format = "YYYY-MM-DD", .editor = DateFieldEditor}
QWidget *DateFieldEditor(QWidget *parent, const QVariant &row);
