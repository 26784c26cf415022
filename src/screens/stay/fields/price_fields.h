#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_table.h"

class ElidedLabel;
class ResrvSuggestNumbericTextInput;
class SuggestDataInput;

// What a night costs, as fields for a form: the rate code, the price with that of each night below it, the reason of
// another price, and the packages.
class PriceFields : public QObject
{
    Q_OBJECT

public:
    // Who has the right may change prices.
    PriceFields(ShownStay &stay, Pricing &pricing, const char *right);
    const QList<FormField> &fields() const { return rows; }

    // The record has changed; the table has the fields.
    void updateFields(FieldTable *table);
    // What nobody may change here: the price, and what depends on it in any table.
    void lock(FieldTable *table);
    void showNights();

    ResrvSuggestNumbericTextInput *const todayprice;

Q_SIGNALS:
    void priceEdited();
    void nightPricesLoaded(const QVariantList &nights);

private:
    ShownStay &stay;
    Pricing &pricing;
    const char *const permission;
    SuggestDataInput *ratecode, *hourRatecode;
    ElidedLabel *reasonCaption = nullptr, *agreementPrice = nullptr;
    QList<FormField> rows;
    Money shownPrice;
    bool isUpdating = false;     // the record's price, none that is typed
    QStringList listedRateCodes; // the rate codes
    StaleReplyFilter latestNights;
};
