#pragma once

#include "screens/stay/fields/price_fields.h"
#include "ui/tiles/tile.h"

class QLabel;

// Converts a day use (a stay by the hour) into a stay by nights. Despite its name, also does the reverse. The user
// enters the new departure and price.
class DayUseToNormalTile : public Tile
{
    Q_OBJECT

public:
    explicit DayUseToNormalTile(ShownStay &stay);
    void opened() override;

protected:
    void doOk() override;

private:
    void connectFieldsAndPrice();
    // Writes the edited field to the stay. If the user has only entered a time for the end of a day use, it ends at the
    // first such time after the arrival.
    void writeEditToStay(const QByteArray &name);
    // Keeps the window busy until the price is known. Then calls `done`, unless the user isn't allowed to grant this
    // price, or has stopped waiting.
    void waitForPrice(const std::function<void()> &done = [] {});
    void waitForPriceAndValidateAgain();
    // Asks for confirmation if booked nights would be lost, or if a co-guest would have to leave earlier.
    void confirmAndSendConversion();
    void sendConversion();
    // `merged` contains the conversion and the changes of colleagues. `serverStay` is the stay without the conversion.
    void sendMergedConversion(const FMasterDto &merged, const FMasterDto &serverStay, const Callback<Fault> &failed);
    void closeAndReloadStay();

    ShownStay &stay;       // the stay on the screen
    ShownStay changedStay; // a copy of it, with the user's changes in this form
    Pricing pricing;
    PriceFields priceFields;
    QLabel *headingLabel;
    FieldTable *fields;
    bool isEdited = false;
    // Whether the user has entered the day of the departure. If not, a typed time means the next such time after the
    // arrival.
    bool isDepartureDayEntered = false;
    QDateTime enteredDeparture; // valid if the user has entered one; a price that arrives later doesn't replace it
};
