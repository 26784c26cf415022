#pragma once

#include "screens/prices/days/rate_view.h"

class DayPriceModel;
class PriceSheet;
class QLabel;
class SheetTable;

// The daily prices of a rate code, edited as in a spreadsheet.
class DayPriceEditor : public RateView
{
    Q_OBJECT

public:
    explicit DayPriceEditor(RateSelection &chosen);
    void startEditing(const QStringList &rmtypes);

private:
    // Fetches the server's prices for the dates and room types of `empty`.
    void fetchPrices(const PriceSheet &empty, const std::function<void(const PriceSheet &current)> &filled);
    void save();
    void sendNext(QList<CodeRatecodeDetailDtoS> requests);

    RateSelection &rateSelection;
    StaleReplyFilter latest;
    DayPriceModel *prices;
    SheetTable *table;
    QLabel *unsavedLabel;
};
