#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/fields/price_fields.h"

#include <QFrame>

class BlockFields;
class QPushButton;

// One block of a reservation with all its fields: the days, the rooms, and what a night costs.
class RsvSrcItem : public QFrame
{
    Q_OBJECT

public:
    explicit RsvSrcItem(ShownStay &stay);

    // Shows this block of the record; the first one knows who pays.
    void load(int index, const RsvSrcItem &first);
    void getPageValue();
    // Refuses what can't be reserved.
    bool validate();
    // Nobody changes any more what is arranged.
    QList<FieldTable *> forms() const;
    // With the price there, and allowed.
    void confirm(const Callback<> &allowed);
    // The days of one more block are mostly those of the one before.
    void focusRmtype();

    Pricing pricing;

Q_SIGNALS:
    void removed();

private:
    void updateFields();

    ShownStay &stay;
    PriceFields prices;
    BlockFields *room;
    FieldTable *rateFields;
    QPushButton *closeButton;
};
