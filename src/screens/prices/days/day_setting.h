#pragma once

#include "screens/prices/days/rate_view.h"

class DayPrices;
class QLabel;
class SheetTable;

// The prices of a rate code by day, entered as in a spreadsheet.
class DaySetting : public RateView
{
    Q_OBJECT

public:
    explicit DaySetting(ChosenRate &chosen);
    void prepare(const QStringList &rmtypes);

private:
    void save();
    void send(QList<CodeRatecodeDetailDtoS> requests);

    ChosenRate &chosen;
    Latest latest;
    DayPrices *prices;
    SheetTable *table;
    QLabel *unsaved;
};
