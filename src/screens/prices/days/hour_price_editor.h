#pragma once

#include "screens/prices/days/rate_view.h"

class FieldTable;

class HourPriceEditor : public RateView
{
    Q_OBJECT

public:
    explicit HourPriceEditor(RateSelection &chosen);
    void startEditing();

private:
    void loadRoomType(const QString &rmtype);
    void save();

    RateSelection &rateSelection;
    StaleReplyFilter latest;
    FieldTable *fields;
};
