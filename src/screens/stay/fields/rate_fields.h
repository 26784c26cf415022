#pragma once

#include "screens/stay/fields/partner_fields.h"
#include "screens/stay/fields/price_fields.h"

class ButtonBar;
class QPushButton;

// The fields for what a night costs, who pays for it, and where the guest comes from. The forms of a stay lay the
// tables out, together or apart; here they follow each other, by what hotel/rate/pricing.h works out.
class RateFields : public QObject
{
    Q_OBJECT

public:
    // Who has the right may change rates.
    RateFields(QObject *owner, ShownStay &stay, Pricing &pricing, const char *right);

    // After another record, or another of its blocks, came.
    void setPageValues();
    // The descriptions; the record has the codes already.
    void getPageValues();
    // A step with them is shown.
    void opened();
    // What the record has now; a field that is typed in keeps its text until it is left.
    void showRecord();

    PartnerFields partners;
    PriceFields prices;
    FieldTable *rateFields, *salesFields; // the first has the fields of both, unless there is a table of payers
    // Where the prices follow from the type of guest: its choice, the company that it may ask for, and apart from the
    // rest what the nights of a stored stay cost.
    ButtonBar *guestGroup = nullptr;
    FieldTable *payerFields = nullptr, *nightPriceFields = nullptr;
    // A code by its name in the record.
    SuggestDataInput *input(QByteArrayView name) const;

Q_SIGNALS:
    // The holder of this card is the guest.
    void cardHolderChosen(const QVariant &card);
    // The prices of single nights were changed: the record has to be read again.
    void nightsEdited();

private:
    void makeRates();
    void makeSales();
    QList<FieldTable *> tables() const;
    // The summaries, too.
    void applyEdits();
    void lock();
    void showTonight(const QVariantList &nights);
    void editNights();

    ShownStay &stay;
    Pricing &pricing;
    const char *const permission;
    ElidedLabel *realRateT, *priceRemark, *agencyOrderNo, *vyRsvNo;
    QPushButton *editRsvRateBtn;
    QString marketsCategory; // the category of rates
};
