#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_table.h"

class ElidedLabel;
class ResrvSuggestNumbericTextInput;
class SuggestDataInput;

// Form fields for the price of a night: the rate code, the price with a drop-down list of all nights, the reason for
// a price that differs from the rate code's, and the packages (services that are sold with the room, such as
// breakfast).
class PriceFields : public QObject
{
    Q_OBJECT

public:
    // `changePricePermission` is the permission that a user needs to change prices.
    PriceFields(ShownStay &stay, Pricing &pricing, const char *changePricePermission);
    // Returns all fields in their usual order.
    QList<FormField> fields() const { return codeAndPriceFields + reasonOrAgreedPriceFields + QList{packagesField}; }
    QList<FormField> codeAndPriceFields;
    // The reason for a price that differs from the agreed one. Until the user enters such a price, the one-page forms
    // show the agreed price instead.
    QList<FormField> reasonOrAgreedPriceFields;
    FormField packagesField{};

    void showRecord(FieldTable *table);
    // Makes the price and the fields in `table` read-only if the stay's status or the user's permissions require
    // it.
    void updateFieldLocks(FieldTable *table);
    void fetchNightPrices();

    ResrvSuggestNumbericTextInput *const todayprice; // despite its name, the price of each night

Q_SIGNALS:
    void priceEdited();
    void nightPricesLoaded(const QVariantList &nights);

private:
    void createFields();
    void createReasonAndAgreedPriceFields();
    void connectFields();
    bool requiresPrice() const { return !pricing.rateKind().isFree(); }
    bool isPriceKnown() const;
    // Whether the record has no price, and the user can't enter one either.
    bool isReadOnlyPriceMissing() const;
    QString validatePrice();
    QString validateRatecode(const QString &code) const;
    // Shows why the selected rate can't be used. `textKey` is the language key of the reason.
    void handleRateRejected(const QString &textKey);
    void focusPriceWithoutDropDown();
    SuggestDataInput *shownRatecodeInput() const { return pricing.isSoldByHour() ? hourlyRatecodeInput : ratecode; }
    void updateRatecodeList();
    void updatePriceField();
    void listNightPrices(const QVariantList &nights);

    ShownStay &stay;
    Pricing &pricing;
    const char *const changePricePermission;
    SuggestDataInput *ratecode, *hourlyRatecodeInput;
    ElidedLabel *priceReasonCaption = nullptr, *agreementPrice = nullptr;
    Money shownPrice;
    bool isUpdatingPriceField = false; // the price field is being set from the record, not by the user
    // Key of the query that returned the listed rate codes; if it changes, they are listed again.
    QStringList lastRatecodeQueryKey;
    StaleReplyFilter latestNightPricesRequest;
};
