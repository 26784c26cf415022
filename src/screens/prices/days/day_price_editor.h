#pragma once

#include "screens/prices/days/price_screen_view.h"

class DayPriceModel;
class PriceSheet;
class QLabel;
class QPushButton;
class SheetTable;

// Edits the daily prices of a rate code as in a spreadsheet.
class DayPriceEditor : public PriceScreenView
{
    Q_OBJECT

public:
    explicit DayPriceEditor(SelectedRatecodePrices &selection);
    void startEditing(const QStringList &rmtypes); // discards earlier edits and loads the prices of these room types

private:
    bool hasUnsavedPrices() const;
    void showUnsavedState();
    void selectRowsOfWeek();
    void selectRowsOfMonth();
    // Fetches the server's prices for the dates and room types of `sheetToFill`, and passes the filled sheet.
    void fetchPrices(const PriceSheet &sheetToFill, const std::function<void(const PriceSheet &current)> &handlePrices);
    void showPrices(const PriceSheet &current);
    void savePrices();
    // Lists the prices that a colleague has changed to another value than the user.
    QStringList listConflicts(const PriceSheet &current) const;
    void sendPricesOrAskAboutConflicts(const PriceSheet &current);
    void sendAllPrices();
    void acceptServerPrices(const PriceSheet &current);
    void sendRequestsOneByOne(QList<CodeRatecodeDetailDtoS> requests);

    SelectedRatecodePrices &selectedRateAndRoomType;
    StaleReplyFilter latestPriceRequest;
    DayPriceModel *priceModel;
    SheetTable *priceTable;
    QLabel *unsavedLabel;
    QPushButton *saveButton;
};
