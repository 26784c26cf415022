#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/tiles/tile.h"

class FieldTable;
class SuggestDataInput;

// Moves the guests of a stay to another room, at the price of that room or, after an upgrade, at the one before.
class ChangeRoomTile : public Tile
{
    Q_OBJECT

public:
    explicit ChangeRoomTile(ShownStay &stay);
    void opened() override;

protected:
    void doOk() override;

private:
    void confirmMovingGuests();
    void confirmPrice();
    void saveRoomChange();

    ShownStay &stay;
    FMasterDto currentStay, movedStay; // the stay as it is, and as it will be
    QStringList movingGuests;          // everybody in the room
    Pricing pricing;
    SuggestDataInput *room;
    FieldTable *fields;
};
