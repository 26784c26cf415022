#pragma once

#include "ui/dates/day_grid.h"

#include <QTime>

// The clock under a time field: all hours, and every fifth minute. The focus stays in the field, which hands on the
// keys.
class TimeChooser : public QWidget
{
    Q_OBJECT

public:
    explicit TimeChooser(QWidget *parent = nullptr);

    QTime time() const { return chosen; }
    void setTime(QTime time);
    // Left and Right change the hour, Up and Down go by five minutes. False for other keys.
    bool handleKey(int key);

Q_SIGNALS:
    // With the mouse; it is done with the minute.
    void picked(QTime time, bool done);

private:
    DayGrid *hours, *minutes;
    QTime chosen;
};
