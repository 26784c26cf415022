#pragma once

#include "screens/prices/days/price_screen_view.h"

class FieldTable;

// Edits the prices of a rate code for stays by the hour. Each room type has its own prices.
class HourPriceEditor : public PriceScreenView
{
    Q_OBJECT

public:
    explicit HourPriceEditor(SelectedRatecodePrices &selection);
    void startEditing();

private:
    void loadHourPrices(const QString &rmtype);
    void saveHourPrices();

    SelectedRatecodePrices &selectedRateAndRoomType;
    StaleReplyFilter latestHourPricesRequest;
    FieldTable *fields;
};
