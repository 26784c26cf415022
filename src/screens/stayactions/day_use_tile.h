#pragma once

#include "screens/stay/shown_stay.h"
#include "ui/forms/tile.h"

class FieldTable;
class QLabel;
class SuggestDataInput;

// A day use becomes a stay by nights, or the other way round, at a rate of that kind.
class DayUseToNormalTile : public Tile
{
    Q_OBJECT

public:
    explicit DayUseToNormalTile(ShownStay &stay);
    void opened() override;

protected:
    void doOk() override;

private:
    void askPrice();

    ShownStay &stay;
    FMasterDto changed; // the stay as it will be
    QLabel *what;
    SuggestDataInput *ratecode;
    FieldTable *fields;
    Latest price;
};
