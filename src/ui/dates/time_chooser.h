#pragma once

#include "ui/dates/calendar_or_clock_grid.h"

#include <QTime>

// The panel below a time field, in which the user clicks an hour and a minute. It offers every fifth minute. The focus
// stays in the field, which forwards its key presses to handleKey().
class TimeChooser : public QWidget
{
    Q_OBJECT

public:
    explicit TimeChooser(QWidget *parent = nullptr);

    QTime time() const { return selectedTime; }
    void setTime(QTime time);
    // Changes the time: Left and Right by an hour, Up and Down by five minutes. Returns false for other keys.
    bool handleKey(int key);

Q_SIGNALS:
    // The user has clicked an hour or a minute.
    void timeClicked(QTime time);
    // Emitted after timeClicked() if the user has clicked a minute, because that completes the time.
    void minuteClicked();

private:
    CalendarOrClockGrid *hoursGrid, *minutesGrid;
    QTime selectedTime;
};
