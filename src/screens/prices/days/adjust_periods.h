#pragma once

#include "hotel/price/rate_adjustment.h"
#include "ui/panels/callout_panel.h"

class FieldTable;
class Grid;

// Further periods for which an adjustment of prices holds.
class CodeRatecodeDetailAdjustDataAdd : public ResultPanel<QList<CodeRatecodeDetailAdjustSub>>
{
    Q_OBJECT

public:
    explicit CodeRatecodeDetailAdjustDataAdd(const QList<CodeRatecodeDetailAdjustSub> &periods);

private:
    void add();
    void remove();

    FieldTable *fields;
    Grid *list;
};
