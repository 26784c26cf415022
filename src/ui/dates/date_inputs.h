#pragma once

#include "ui/dates/date_field.h"

// A date field in which the user can't type. They pick a day in a calendar of the next days, 90 by default, with the
// mouse or with the arrow keys and Enter. The field is never empty; initially it contains today's date.
class LightDateInput : public DropField
{
    Q_OBJECT
    Q_PROPERTY(QDateTime selectedDate READ selectedDate WRITE setSelectedDate NOTIFY selectedDateChanged USER true)

public:
    explicit LightDateInput(QWidget *parent = nullptr);

    QDateTime selectedDate() const { return day.startOfDay(); }
    void setSelectedDate(const QDateTime &date);

    QDate startDate; // the first day in the calendar; today if invalid
    int days = 90;
    void setFormatString(const QString &format);

Q_SIGNALS:
    void selectedDateChanged();

protected:
    QWidget *createDropDownPanel() override;
    void fillDropDown() override;
    bool handleKeyPress(QKeyEvent *event) override;

private:
    void updateText();
    void applyUserValue(QDate day);

    QDate day = QDate::currentDate();
    QString format;
    RangeDatePad *calendarPad = nullptr;
};

// Creates a field for future dates. The user may omit the year: 1231 and 12-31 mean the next December 31.
DateField *makeDateFieldWithOptionalYear();

// The date field of a DateTimeField, which consists of two fields. Unlike a DateField, it also rejects typed days
// outside the selectableRange.
class DoubleDateField : public DateField
{
    Q_OBJECT

public:
    explicit DoubleDateField(QWidget *parent = nullptr);
};

// A date field and a time field side by side that edit one value. If the user empties one of them, the value doesn't
// change. Only the program can clear it.
class DateTimeField : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QDateTime selectedDate READ selectedDate WRITE setSelectedDate NOTIFY selectedDateChanged USER true)
    Q_PROPERTY(bool readOnly READ isReadOnly WRITE setReadOnly)

public:
    explicit DateTimeField(QWidget *parent = nullptr);
    ~DateTimeField() override;

    QDateTime selectedDate() const;
    void setSelectedDate(const QDateTime &date);
    bool isReadOnly() const { return tf->isReadOnly(); } // setReadOnly() locks both fields
    void setReadOnly(bool readOnly);

    DoubleDateField *const ddf; // the date field; set its selectableRange to limit the value
    TimeField *const tf;        // the time field

Q_SIGNALS:
    void selectedDateChanged();
    void changedByUser(); // emitted only if the user has changed the value

private:
    void combineDateAndTime();

    QDateTime value;
};

// Creates a DateTimeField for dates that may be in the past. The user has to type the year: unlike in other fields,
// 1231 is rejected instead of being read as the next December 31.
DateTimeField *makeDateTimeFieldRequiringYear();

// A date field that is either a DateField, in which the user can type, or a LightDateInput, in which they can only pick
// a day. The hotel's option "use_full_date" decides.
class CDateInput : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QDateTime selectedDate READ selectedDate WRITE setSelectedDate NOTIFY selectedDateChanged USER true)
    Q_PROPERTY(bool readOnly READ isReadOnly WRITE setReadOnly)

public:
    static bool useFullDate(); // whether the user can type dates, according to the hotel's option
    explicit CDateInput(bool canUserType = useFullDate(), QWidget *parent = nullptr);
    ~CDateInput() override;

    QDateTime selectedDate() const;
    void setSelectedDate(const QDateTime &date);
    bool isReadOnly() const { return field()->isReadOnly(); }
    void setReadOnly(bool readOnly) { field()->setReadOnly(readOnly); }
    // Sets the days that the user can pick. Has no effect on a LightDateInput.
    void setSelectableRangeOfDateField(const DateRange &range);
    // Sets the first day that the user can pick. Has no effect on a DateField.
    void setMinimumDateOfLightDateInput(QDate date);
    // Opens the calendar of a LightDateInput while the user types in another field, for example the number of nights.
    // Does nothing for a DateField.
    void openDropDown();
    void closeDropDown();

    DateField *const typeableDateField;          // null if this is a LightDateInput
    LightDateInput *const calendarOnlyDateInput; // null if this is a DateField

Q_SIGNALS:
    void selectedDateChanged();
    void changedByUser(); // emitted only if the user has changed the value
    void editingFinished();

private:
    DropField *field() const
    {
        return typeableDateField ? static_cast<DropField *>(typeableDateField) : calendarOnlyDateInput;
    }
};
