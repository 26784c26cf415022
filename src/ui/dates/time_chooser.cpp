#include "ui/dates/time_chooser.h"

#include "ui/forms/layout.h"

#include <QHash>

namespace {
constexpr int stepMinutes = 5;
constexpr int clockColumns = 6;
constexpr int hourRows = 24 / clockColumns, minuteRows = 60 / stepMinutes / clockColumns;

QList<CalendarOrClockCell> createHourCells(int selectedHour)
{
    QList<CalendarOrClockCell> cells;
    for (int hour = 0; hour < 24; ++hour) {
        const bool isAfternoon = hour >= 12;
        cells.append(
            {.text = QString::asprintf("%02d", hour), .selected = hour == selectedHour, .shaded = isAfternoon});
    }
    return cells;
}

QList<CalendarOrClockCell> createMinuteCells(int selectedMinute)
{
    QList<CalendarOrClockCell> cells;
    for (int minute = 0; minute < 60; minute += stepMinutes)
        cells.append({.text = QString::asprintf(":%02d", minute), .selected = minute == selectedMinute});
    return cells;
}
} // namespace

TimeChooser::TimeChooser(QWidget *parent)
    : QWidget(parent)
    , hoursGrid(new CalendarOrClockGrid(clockColumns))
    , minutesGrid(new CalendarOrClockGrid(clockColumns))
{
    Column{{hoursGrid, hourRows}, {minutesGrid, minuteRows}}.attachTo(this); // all rows have the same height
    const QTime noTime;
    setTime(noTime);
    connect(hoursGrid, &CalendarOrClockGrid::cellClicked, this, [this](int cell) {
        const int hour = cell; // the first cell is midnight
        setTime({hour, selectedTime.isValid() ? selectedTime.minute() : 0});
        Q_EMIT timeClicked(selectedTime);
    });
    connect(minutesGrid, &CalendarOrClockGrid::cellClicked, this, [this](int cell) {
        setTime({selectedTime.isValid() ? selectedTime.hour() : 0, cell * stepMinutes});
        Q_EMIT timeClicked(selectedTime);
        Q_EMIT minuteClicked();
    });
}

void TimeChooser::setTime(QTime time)
{
    selectedTime = time;
    hoursGrid->setCells(createHourCells(time.hour()));
    minutesGrid->setCells(createMinuteCells(time.minute()));
}

bool TimeChooser::handleKey(int key)
{
    // The keys don't move from cell to cell: Left and Right change the hour, Up and Down the minute.
    static const QHash<int, int> minutesByKey{
        {Qt::Key_Left, -60}, {Qt::Key_Right, 60}, {Qt::Key_Up, -stepMinutes}, {Qt::Key_Down, stepMinutes}};
    if (!minutesByKey.contains(key))
        return false;
    // The keys change only the time and not the date, so 00:00 follows 23:55.
    const auto previousTime = selectedTime.isValid() ? selectedTime : QTime(0, 0);
    setTime(previousTime.addSecs(minutesByKey[key] * 60));
    return true;
}
