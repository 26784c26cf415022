#pragma once

#include "screens/prices/days/rate_view.h"

class DayPriceModel;
class PriceSheet;
class QLabel;
class SheetTable;

// The prices of a rate code by day, entered as in a spreadsheet.
class DayPriceEditor : public RateView
{
    Q_OBJECT

public:
    explicit DayPriceEditor(RateSelection &chosen);
    void startEditing(const QStringList &rmtypes);

private:
    // The hotel's prices of these days and room types, as they are now.
    void fetchPrices(const PriceSheet &empty, const std::function<void(const PriceSheet &now)> &filled);
    void save();
    void sendNext(QList<CodeRatecodeDetailDtoS> requests);

    RateSelection &rateSelection;
    StaleReplyFilter latest;
    DayPriceModel *prices;
    SheetTable *table;
    QLabel *unsavedLabel;
};
