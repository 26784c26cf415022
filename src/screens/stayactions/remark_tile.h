#pragma once

#include "screens/stay/shown_stay.h"
#include "ui/forms/tile.h"

class TextAreaCanEnter;

// What colleagues are to know of the stay.
class RemarkInfo : public Tile
{
    Q_OBJECT

public:
    explicit RemarkInfo(ShownStay &stay);
    void opened() override;

protected:
    void doOk() override;

private:
    ShownStay &stay;
    TextAreaCanEnter *remark;
};
