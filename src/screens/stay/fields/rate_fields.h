#pragma once

#include "screens/stay/fields/price_fields.h"
#include "screens/stay/fields/rate_category_fields.h"

class SingleChoiceButtonBar;
class QPushButton;

// The form fields for the price of a night, for who pays it, and for how the booking was made. The forms place the
// tables in their layouts. This class keeps the fields consistent, by the rules of hotel/rate/pricing.h.
class RateFields : public QObject
{
    Q_OBJECT

public:
    // `changePricePermission` is the permission that a user needs to change prices.
    RateFields(QObject *owner, ShownStay &stay, Pricing &pricing, const char *changePricePermission);

    // Call after another record was loaded, or another block selected. A block is a number of rooms of one type in a
    // reservation, with their own rate.
    void setPageValues();
    // Writes the descriptions of the selected codes into the stay. The codes themselves are written as soon as
    // they are edited.
    void getPageValues();
    // Call when the form becomes visible. Fetches what isn't needed before.
    void opened();
    // Shows the current record. A field that is being edited keeps its text.
    void showRecord();

    RateCategoryFields rateCategoryFields;
    PriceFields priceFields;
    FieldTable *rateFieldTable; // also contains the fields for the payer, except in the one-page forms
    FieldTable *salesFields;
    // Only set in the one-page forms: the buttons for the type of guest (such as company or agency), the fields for the
    // payer, and the nightly prices of a stored stay.
    SingleChoiceButtonBar *guestGroup = nullptr;
    FieldTable *payerFields = nullptr, *tonightPriceFields = nullptr;
    // Returns the input for a code by the name of its field in the record, such as "market".
    SuggestDataInput *codeInput(QByteArrayView name) const;

Q_SIGNALS:
    void cardHolderConfirmedAsGuest(const QVariant &card);
    // The prices of single nights were changed, so the record has to be reloaded.
    void nightPricesSaved();

private:
    void createRateFields();
    void createSalesFields();
    SuggestDataInput *createMarketActivityInput();
    void connectFields();
    bool isOnePageForm() const { return guestGroup != nullptr; }
    QList<FieldTable *> fieldTables() const;
    void handleFieldEdited(FieldTable *table, const QByteArray &name);
    void refreshAfterEdit();
    void updateFieldLocks();
    void showTonightsPriceAndDifferences(const QVariantList &nights);
    void openNightPrices();

    ShownStay &stay;
    Pricing &pricing;
    const char *const changePricePermission;
    ElidedLabel *realRateT;               // tonight's price, shown if a promotion changes it
    ElidedLabel *priceRemark;             // a notice if the nights have different prices
    ElidedLabel *agencyOrderNo;           // the order's number at the travel agency
    ElidedLabel *vyRsvNo;                 // MasterSub::vyRsvNo, the order's number at the booking centre
    QPushButton *editRsvRateBtn;          // opens the prices of the single nights
    QString marketCodeFilterRateCategory; // the rate category for which the market codes were listed
};
