#pragma once

#include "hotel/price/rate_adjustment.h"
#include "ui/panels/callout_panel.h"

class FieldTable;
class Grid;

// Edits the additional periods of a price adjustment, in which the prices change in the same way as in the first one.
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
