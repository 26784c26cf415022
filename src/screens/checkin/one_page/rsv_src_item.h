#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/fields/price_fields.h"

#include <QFrame>

class BlockFields;
class QPushButton;

// One block of a reservation with its dates, rooms and price.
class RsvSrcItem : public QFrame
{
    Q_OBJECT

public:
    explicit RsvSrcItem(ShownStay &stay);

    // Shows the block with this index. `first` is the item of the first block, whose payer applies to all blocks.
    void showBlock(int index, const RsvSrcItem &first);
    void getPageValue(); // writes the fields into the record
    // Checks the dates, the rooms and the room type. formsToValidate() contains the other fields.
    bool validate();
    // Returns the forms to validate. There are none if a room of the block already has a guest or a number.
    QList<FieldTable *> formsToValidate() const;
    // If the user still has to decide about an upgrade of the room type, waits for the answer. Then calls `allowed` if
    // the user may grant the price.
    void confirmUpgradeAndValidatePrice(const Callback<> &allowed);
    // Focuses the room type. The dates of another block are usually the same as before, so they are skipped.
    void focusRoomTypeField();

    Pricing pricing;

Q_SIGNALS:
    void blockRemovalRequested();

private:
    void updatePriceFields();

    ShownStay &stay;
    PriceFields priceFields;  // creates the rate code field in `blockForm`, and the fields in `rateFields`
    BlockFields *blockForm;   // dates, rooms and rate code
    FieldTable *rateFields;   // the price and the fields that belong to it
    QPushButton *closeButton; // deletes the block
};
