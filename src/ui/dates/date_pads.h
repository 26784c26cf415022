#pragma once

#include "ui/dates/day_grid.h"

class QLabel;

// An end that is missing sets no limit.
struct DateRange
{
    QDate rangeStart, rangeEnd;
    bool contains(QDate date) const
    {
        return (!rangeStart.isValid() || date >= rangeStart) && (!rangeEnd.isValid() || date <= rangeEnd);
    }
};

// What a month pad offers and marks.
struct DatePadRules
{
    DateRange selectableRange{};
    QList<DateRange> disabledRanges{};
    QList<int> disabledDays{};           // 0 is Sunday
    QList<DateRange> selectedRanges{};   // marked beside the chosen day
    bool allowMultipleSelection = false; // Shift adds the days up to the next choice to those ranges
    bool allowDisjointSelection = false; // and Ctrl adds one day
    int firstDayOfWeek = 0;              // Sunday
    int minYear = 1900, maxYear = 2100;  // to turn to
    bool showToday = true;
    QDate initialDate{};                // where the calendar begins while nothing is chosen; today unless it is set
    bool yearNavigationEnabled = false; // turns by years too, with buttons and the keys - and +
    // In place of those of the language; Sunday and January come first.
    QStringList dayNames{}, monthNames{};
    QString yearSymbol{}, monthSymbol{};

    bool isSelectable(QDate date) const;
};

// Six weeks with the whole month in them.
QList<DayCell> monthCells(QDate month, const DatePadRules &rules = {}, QDate selected = {});
// So many days in a row, the first one below its weekday; a month begins with its name.
QList<DayCell> dayRangeCells(QDate start, int days, QDate selected = {});
QStringList weekdayHeaders(int firstDayOfWeek = 0, const QStringList &dayNames = {});

// What a screen says about a day, below its number.
struct DayText
{
    QString text{};
    QColor colour{};
};

// The days under a date field. The focus stays in the field, which hands on the keys.
class DayPad : public QWidget
{
    Q_OBJECT

public:
    QDate selectedDate() const { return selected; }
    void setSelectedDate(QDate date);
    // In place of the texts before; those of days that aren't shown are kept for when they are:
    //     month->setTexts({{day, {"10/20"}}});
    void setTexts(const QHash<QDate, DayText> &texts);
    // Moves the choice. False for a key that means nothing here.
    virtual bool handleKey(int key);

Q_SIGNALS:
    void picked(QDate date); // with the mouse

protected:
    explicit DayPad(QWidget *parent);
    virtual QList<DayCell> makeCells() const = 0;
    virtual void reveal(QDate) {}
    virtual void choose(QDate date) { selected = date; } // by the user
    void refresh();

    DayGrid *grid;
    QDate selected;

private:
    QHash<QDate, DayText> texts;
};

// One month at a time.
class DatePad : public DayPad
{
    Q_OBJECT

public:
    explicit DatePad(DatePadRules *rules = nullptr, QWidget *parent = nullptr);
    QDate displayedMonth() const { return month; }
    // A month of the years that are offered.
    void setDisplayedMonth(QDate newMonth);
    // As far as there is something to pick.
    void moveByMonths(int months);
    bool handleKey(int key) override;

Q_SIGNALS:
    void changeCalendar(); // another month shows

protected:
    QList<DayCell> makeCells() const override;
    void reveal(QDate date) override;
    void choose(QDate date) override;

private:
    DatePadRules ownRules;
    DatePadRules *const rules;
    QDate month;
    QLabel *title;
    QWidget *lastYear, *nextYear;
};

// A run of days from the first, today unless it is set.
class RangeDatePad : public DayPad
{
    Q_OBJECT

public:
    explicit RangeDatePad(QWidget *parent = nullptr);
    void setWindow(QDate start, int days);
    QDate startDate() const { return start; }
    QDate endDate() const { return start.addDays(days - 1); }

protected:
    QList<DayCell> makeCells() const override { return dayRangeCells(start, days, selected); }

    QDate start = QDate::currentDate();
    int days = 90;
};
