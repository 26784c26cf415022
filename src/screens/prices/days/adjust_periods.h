#pragma once

#include "hotel/price/rate_adjustment.h"
#include "ui/panels/callout_panel.h"

class FieldTable;
class Grid;

// Edits the additional periods of a price adjustment.
class CodeRatecodeDetailAdjustDataAdd : public DialogWithResult<QList<CodeRatecodeDetailAdjustSub>>
{
    Q_OBJECT

public:
    explicit CodeRatecodeDetailAdjustDataAdd(const QList<CodeRatecodeDetailAdjustSub> &periods);

private:
    void addPeriod();
    void removeSelectedPeriod();

    FieldTable *fields;
    Grid *periodGrid;
};
