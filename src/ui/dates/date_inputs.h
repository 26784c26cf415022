#pragma once

#include "ui/dates/date_field.h"

// A day that is only picked, never typed: from the next 90 days, or others. It is never empty; until it is set it is
// today. Arrows move in the open list, and Enter picks.
class LightDateInput : public DropField
{
    Q_OBJECT
    Q_PROPERTY(QDateTime selectedDate READ selectedDate WRITE setSelectedDate NOTIFY selectedDateChanged USER true)

public:
    explicit LightDateInput(QWidget *parent = nullptr);

    QDateTime selectedDate() const { return day.startOfDay(); }
    void setSelectedDate(const QDateTime &date);

    QDate startDate; // the first day that the list offers; today unless it is set
    int days = 90;
    void setFormatString(const QString &format);

Q_SIGNALS:
    void selectedDateChanged();

protected:
    QWidget *makePanel() override;
    void fillPanel() override;
    bool keyPress(QKeyEvent *event) override;

private:
    void applyUserValue(QDate day);

    QDate day = QDate::currentDate();
    QString format;
    RangeDatePad *pad = nullptr;
};

// A day to come, whose year may be left out: 1231 or 12-31.
DateField *makeFutureDateField();

// The date half of a DateTimeField. Other days than the selectableRange can't be typed either.
class DoubleDateField : public DateField
{
    Q_OBJECT

public:
    explicit DoubleDateField(QWidget *parent = nullptr);
};

// A date and a time beside it with one value. Emptying one half leaves the value as it was; only the program empties
// both.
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
    bool isReadOnly() const { return tf->isReadOnly(); }
    void setReadOnly(bool readOnly);

    DoubleDateField *const ddf; // its selectableRange, selectedRanges and showToday are those of the pair
    TimeField *const tf;

Q_SIGNALS:
    void selectedDateChanged();
    void changed(); // by the user

private:
    void updateFromParts();

    QDateTime value;
};

// Of what may lie behind: 1231 in place of the year is refused, and is no next December.
DateTimeField *makePastDateTimeField();

// A date as the hotel wants it entered: its option "use_full_date" decides between a DateField and a LightDateInput.
class CDateInput : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QDateTime selectedDate READ selectedDate WRITE setSelectedDate NOTIFY selectedDateChanged USER true)
    Q_PROPERTY(bool readOnly READ isReadOnly WRITE setReadOnly)

public:
    static bool useFullDate();
    explicit CDateInput(bool fullDate = useFullDate(), QWidget *parent = nullptr);
    ~CDateInput() override;

    QDateTime selectedDate() const;
    void setSelectedDate(const QDateTime &date);
    bool isReadOnly() const { return field()->isReadOnly(); }
    void setReadOnly(bool readOnly) { field()->setReadOnly(readOnly); }
    // The days that the calendar offers.
    void setSelectableRange(const DateRange &range);
    // The first day that the list offers. There is none with a calendar.
    void setStartDate(QDate date);
    // Shows the list while another field is typed in, such as the nights of a stay. A calendar stays closed.
    void openDropDown();
    void closeDropDown();

    DateField *const fullDateField;       // one of the two
    LightDateInput *const lightDateInput; // is there

Q_SIGNALS:
    void selectedDateChanged();
    void changed(); // by the user
    void committed();

private:
    DropField *field() const { return fullDateField ? static_cast<DropField *>(fullDateField) : lightDateInput; }
};
