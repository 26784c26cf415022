#pragma once

#include "screens/prices/days/rate_view.h"

class FieldTable;

// What a room type costs by the hour.
class HourSetting : public RateView
{
    Q_OBJECT

public:
    explicit HourSetting(ChosenRate &chosen);
    void prepare();

private:
    void begin(const QString &rmtype);
    void save();

    ChosenRate &chosen;
    Latest latest;
    FieldTable *fields;
};
