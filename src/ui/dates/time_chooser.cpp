#include "ui/dates/time_chooser.h"

#include "ui/forms/layout.h"

#include <QHash>

namespace {
constexpr int stepMinutes = 5;

QList<CalendarOrClockCell> createHourOrMinuteCells(int end, int step, const char *format, int selected)
{
    QList<CalendarOrClockCell> cells;
    for (int i = 0; i < end; i += step)
        cells.append({.text = QString::asprintf(format, i), .selected = i == selected, .shaded = step == 1 && i >= 12});
    return cells;
}
} // namespace

TimeChooser::TimeChooser(QWidget *parent)
    : QWidget(parent)
    , hoursGrid(new CalendarOrClockGrid(6))
    , minutesGrid(new CalendarOrClockGrid(6))
{
    Column{{hoursGrid, 4}, {minutesGrid, 2}}.attachTo(this);
    setTime({});
    connect(hoursGrid, &CalendarOrClockGrid::cellClicked, this, [this](int hour) {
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
    hoursGrid->setCells(createHourOrMinuteCells(24, 1, "%02d", time.hour()));
    minutesGrid->setCells(createHourOrMinuteCells(60, stepMinutes, ":%02d", time.minute()));
}

bool TimeChooser::handleKey(int key)
{
    static const QHash<int, int> steps{
        {Qt::Key_Left, -60}, {Qt::Key_Right, 60}, {Qt::Key_Up, -stepMinutes}, {Qt::Key_Down, stepMinutes}};
    if (!steps.contains(key))
        return false;
    // The keys change only the time and not the date, so 00:00 follows 23:55.
    setTime((selectedTime.isValid() ? selectedTime : QTime(0, 0)).addSecs(steps[key] * 60));
    return true;
}
