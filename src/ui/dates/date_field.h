#pragma once

#include "ui/dates/date_mask.h"
#include "ui/dates/date_pads.h"
#include "ui/fields/drop_field.h"

#include <QProperty>

class DateTimeInput;
class TimeChooser;

// Base class of the date and time fields. The user types the value into a mask such as "____-__-__", or picks it in the
// calendar or clock below the field.
//
// If the user leaves the field with an invalid date, an error is shown and the field becomes empty. An invalid time
// stays in the field until the user corrects it. Meanwhile, selectedDate() returns the previous value.
class MaskedDateField : public DropField
{
    Q_OBJECT
    Q_PROPERTY(QDateTime selectedDate READ selectedDate WRITE setSelectedDate NOTIFY selectedDateChanged USER true)
    Q_PROPERTY(QString fault READ fault)

public:
    // Returns the date in the field, even if the user hasn't finished typing. If the text isn't a valid date, returns
    // the previous value.
    QDateTime selectedDate() const;
    // Returns the error message if the text is an invalid time, otherwise an empty text.
    QString fault() const;
    // Sets the value. Its seconds are set to zero unless the format shows them.
    void setSelectedDate(const QDateTime &date);

    QString formatString() const;
    void setFormatString(const QString &format);

    // For fields that display or parse dates in their own way. The functions replace those that use the format string.
    // `base` is the previous value. It completes the typed text, for example by the year. If the text is invalid,
    // parseFunction returns an invalid date.
    void setFormatFunction(const std::function<QString(const QDateTime &date)> &function); // also updates the text
    std::function<QDateTime(const QDateTime &base, const QString &text, const QString &format)> parseFunction;
    // Whether the user has typed only the first four digits. They may be the year, or a month and day without a year.
    bool hasTypedOnlyFourDigits() const;

Q_SIGNALS:
    void selectedDateChanged();
    // The user has typed or picked a date or time. Unlike changedByUser(), also emitted if it was already in the field.
    void enteredByUser();

protected:
    MaskedDateField(const QString &format, const DropDownPolicy &policy, QWidget *parent);

    bool handleKeyPress(QKeyEvent *event) override;
    void fillDropDown() override;
    bool commitBeforeShortcut(const QKeyEvent &) override { return commitTypedDate(KeepInvalidDate); }
    void commitText() override { commitTypedDate(RemoveInvalidDate); }

    // Shows the date in the calendar or clock. Must not emit signals.
    virtual void showValueInDropDown(const QDateTime &date) = 0;
    // Handles a key press while the calendar or clock is open, such as an arrow key. Returns the new value, or nothing
    // if the key has no function there.
    virtual std::optional<QDateTime> handlePanelKey(int key) = 0;
    // Sets the value that the user has typed or picked, and emits the signals for that. An invalid date empties the
    // field.
    void applyUserValue(const QDateTime &date);

private:
    void showValueAsText();
    QDateTime parseTypedDate() const;
    bool hasValidEmptyText() const;
    enum InvalidDateHandling { KeepInvalidDate, RemoveInvalidDate };
    // Makes the typed text the value of the field. Returns false if the text is invalid. An invalid date is removed if
    // the user is leaving the field. Otherwise it stays, so that the user can correct it.
    bool commitTypedDate(InvalidDateHandling handling);
    QString restoreLastValidDate(); // returns the message for the user

    DateTimeInput *const input;
    const QString defaultFormat; // used if setFormatString() gets an empty text
    std::function<QString(const QDateTime &date)> formatFunction;
    QDateTime value;
    QDateTime valueBeforeInvalidText; // the last valid value, if the field is empty because its text was invalid
    bool hasUncommittedText = false;
};

// Base class of the fields for a date, with a calendar below them.
class CalendarField : public MaskedDateField
{
    Q_OBJECT

protected:
    explicit CalendarField(QWidget *parent, DropDownPolicy::ButtonAction button = DropDownPolicy::Toggles);
    virtual CalendarPad *makeCalendarPad() = 0;
    CalendarPad *calendarPad = nullptr; // null until the calendar opens for the first time

    void showValueInDropDown(const QDateTime &date) override { calendarPad->setSelectedDate(date.date()); }

private:
    QWidget *createDropDownPanel() override;
    std::optional<QDateTime> handlePanelKey(int key) override;
    QDateTime dayWithFieldTime(QDate day) const;
};

// A date field with a calendar:
//     Form{"arr_date", arrival = new DateField, lineBreak, "dep_date", departure = new DateField}.attachTo(this);
//     departure->selectableRange.rangeStart = arrival->selectedDate().date();
// In the calendar, the user can only pick days within the selectableRange. They can still type other days, so the
// screen has to validate the date.
class DateField : public CalendarField, public CalendarSettings
{
    Q_OBJECT

public:
    explicit DateField(QWidget *parent = nullptr)
        : CalendarField(parent)
    {}

    // Shows the business date: the hotel's current day, which ends with the night audit and not at midnight. When it
    // changes, the field changes, too, unless the user has selected another date.
    void syncWithBusinessDate();

    // Parses a date. If a part of the text is blank or zero, such as the year, it is taken from `base`.
    static QDateTime stringToDate(const QDateTime &base, const QString &text, const QString &format);
    static QString dateToString(const QDateTime &date, const QString &format);

protected:
    CalendarPad *makeCalendarPad() override
    {
        CalendarSettings *settings = this; // the field inherits the settings of its calendar
        return new DatePad(settings);
    }

private:
    QPropertyNotifier businessDateConnection;
};

// Creates a field for a date of birth. It rejects future dates. If it is empty, its calendar opens at a date 35 years
// ago, so that most birthdays are a few clicks away.
DateField *makeBirthdayField();

// A date field whose calendar shows only the next days, 90 by default, without changing months. The user can also type
// other days. Emits changedByUser() even if the user picks the day that is already selected.
class RangeDateField : public CalendarField
{
    Q_OBJECT

public:
    explicit RangeDateField(QWidget *parent = nullptr);

    QDate startDate; // the first day in the calendar; today if invalid
    int days = 90;

protected:
    CalendarPad *makeCalendarPad() override;
    void fillDropDown() override;
};

// A field for hour and minute, with a clock below it. The value also has a date: the user can't change it here, and it
// is today if none was set.
class TimeField : public MaskedDateField
{
    Q_OBJECT

public:
    explicit TimeField(QWidget *parent = nullptr);

private:
    QWidget *createDropDownPanel() override;
    void showValueInDropDown(const QDateTime &date) override;
    std::optional<QDateTime> handlePanelKey(int key) override;
    QDateTime selectedDateWithTime(QTime time) const;

    TimeChooser *clockPanel = nullptr;
};
