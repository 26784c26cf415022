#pragma once

#include "screens/prices/days/rate_view.h"

class DayPrices;
class PriceSheet;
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
    // The hotel's prices of these days and room types, as they are now.
    void read(const PriceSheet &empty, const std::function<void(const PriceSheet &now)> &filled);
    void save();
    void send(QList<CodeRatecodeDetailDtoS> requests);

    ChosenRate &chosen;
    Latest latest;
    DayPrices *prices;
    SheetTable *table;
    QLabel *unsaved;
};
