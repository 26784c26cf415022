#pragma once

#include "hotel/price/rate_adjustment.h"
#include "ui/panels/callout_panel.h"

class DateField;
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

    DateField *beginDate, *endDate;
    Grid *list;
};
