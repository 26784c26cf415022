#pragma once

#include "ui/dates/calendar_or_clock_grid.h"

class QLabel;

// A range of days. If its start or end is an invalid date, the range isn't limited there.
struct DateRange
{
    QDate rangeStart, rangeEnd;
    bool contains(QDate date) const
    {
        return (!rangeStart.isValid() || date >= rangeStart) && (!rangeEnd.isValid() || date <= rangeEnd);
    }
};

// Settings of a calendar, such as the days that the user can select.
struct CalendarSettings
{
    DateRange selectableRange{};
    QList<DateRange> disabledRanges{};
    QList<int> disabledDays{};           // these weekdays can't be selected; 0 is Sunday
    QList<DateRange> selectedRanges{};   // highlighted like the selected day; the user's clicks change them, too
    bool allowMultipleSelection = false; // Shift+click adds the days up to the clicked one to selectedRanges
    bool allowDisjointSelection = false; // Ctrl+click adds a single day; needs allowMultipleSelection
    int firstDayOfWeek = 0;              // 0 is Sunday
    int minYear = 1900, maxYear = 2100;
    bool showToday = true;
    QDate initiallyShownDate{};         // the calendar opens at this date if no day is selected; today if invalid
    bool yearNavigationEnabled = false; // adds buttons to move by a year, and the keys - and +
    // If set, these names are used instead of those of the current language. The lists begin with Sunday and January.
    QStringList dayNames{}, monthNames{};
    QString yearSymbol{}, monthSymbol{}; // follow the year and the month in the title, such as 年 and 月

    bool isSelectable(QDate date) const;
};

// Returns the cells of a month's calendar page: always six weeks, including the last days of the previous month and the
// first days of the next one. `month` is any day of the month.
QList<CalendarOrClockCell> makeDayCellsOfMonth(QDate month, const CalendarSettings &settings = {}, QDate selected = {});
// Returns the cells for a number of consecutive days. They begin with empty cells, so that the first day is in the
// column of its weekday. The first day of each month shows the name of the month.
QList<CalendarOrClockCell> makeDayRangeCells(QDate start, int days, QDate selected = {});
// Returns the short names of the weekdays. `dayNames` replaces those of the current language, and begins with Sunday.
QStringList weekdayHeaders(int firstDayOfWeek = 0, const QStringList &dayNames = {});

// A text that a calendar shows below the number of a day, such as a price.
struct DayText
{
    QString text{};
    QColor colour{};
};

// Base class of the calendars that open below date fields. The focus stays in the field, which forwards its key presses
// to handleKey().
class CalendarPad : public QWidget
{
    Q_OBJECT

public:
    QDate selectedDate() const { return selectedDay; }
    void setSelectedDate(QDate date);
    // Sets the texts below the days, and removes all previous ones. They may include days of months that aren't
    // displayed yet:
    //     month->setDayTexts({{day, {"10/20"}}});
    void setDayTexts(const QHash<QDate, DayText> &texts);
    // Moves the selection if `key` is an arrow key. Returns false for keys that have no function in the calendar.
    virtual bool handleKey(int key);

Q_SIGNALS:
    void dayClicked(QDate date); // emitted when the user clicks a day

protected:
    explicit CalendarPad(QWidget *parent);
    virtual void updateHeader() {} // called before makeCells()
    virtual QList<CalendarOrClockCell> makeCells() const = 0;
    virtual void showMonthOf(QDate) {} // does nothing if the calendar always shows the same days
    virtual void selectDay(QDate date) { selectedDay = date; } // called only when the user selects a day
    void updateCells();

    CalendarOrClockGrid *grid;
    QDate selectedDay;

private:
    QHash<QDate, DayText> dayTexts;
};

// A calendar that shows one month, with buttons to move to another one.
class DatePad : public CalendarPad
{
    Q_OBJECT

public:
    // The settings may change later. Without them, the calendar has the default settings.
    explicit DatePad(CalendarSettings *settings = nullptr, QWidget *parent = nullptr);
    QDate displayedMonth() const { return firstOfDisplayedMonth; }
    // Displays this month. If its year is outside of the settings' minYear and maxYear, the nearest year is displayed.
    void setDisplayedMonth(QDate newMonth);
    // Displays another month, unless it is further away from the selectableRange, or beyond minYear or maxYear.
    void moveByMonths(int months);
    bool handleKey(int key) override;

Q_SIGNALS:
    void monthChanged(); // emitted when another month is displayed

protected:
    void updateHeader() override;
    QList<CalendarOrClockCell> makeCells() const override;
    void showMonthOf(QDate date) override;
    void selectDay(QDate date) override;

private:
    CalendarSettings defaultSettings;
    CalendarSettings *const settings; // those of the date field, or defaultSettings
    QDate firstOfDisplayedMonth;
    QLabel *title;
    QWidget *previousYearButton, *nextYearButton;
};

// A calendar that shows a number of consecutive days, by default 90 days from today, instead of one month.
class RangeDatePad : public CalendarPad
{
    Q_OBJECT

public:
    explicit RangeDatePad(QWidget *parent = nullptr);
    void setVisibleDays(QDate start, int days);
    QDate startDate() const { return start; }
    QDate endDate() const { return start.addDays(days - 1); }

protected:
    QList<CalendarOrClockCell> makeCells() const override { return makeDayRangeCells(start, days, selectedDay); }

    QDate start = QDate::currentDate();
    int days = 90;
};
