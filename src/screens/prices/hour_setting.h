#pragma once

#include "screens/prices/rate_view.h"

class FieldTable;

// What a room type costs by the hour.
class HourSetting : public RateView
{
    Q_OBJECT

public:
    explicit HourSetting(ChosenRate &chosen);
    void prepare();

private:
    void save();

    ChosenRate &chosen;
    RoomDayuseDefine definition; // a new one until the hotel's own is there
    Latest latest;
    FieldTable *fields;
};
