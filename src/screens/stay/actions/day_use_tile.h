#pragma once

#include "screens/stay/fields/price_fields.h"
#include "ui/tiles/tile.h"

class QLabel;

// A day use becomes a stay by nights, and the other way round: until when, and what it costs then.
class DayUseToNormalTile : public Tile
{
    Q_OBJECT

public:
    explicit DayUseToNormalTile(ShownStay &stay);
    void opened() override;

protected:
    void doOk() override;

private:
    // Who only pressed Enter, or typed a later day, may have come for more of them.
    void confirmLostNights();
    void send();

    ShownStay &stay;
    ShownStay changedStay; // as it will be
    Pricing pricing;
    PriceFields prices;
    QLabel *heading;
    FieldTable *fields;
    bool isEdited = false;
};
