#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_table.h"

class MemberCardNumberInput;
class CompanyInput;
class ElidedLabel;
class SuggestDataInput;

// Form fields for the rate category and for what the rate is based on. Depending on the category, that is an
// agreement with a company, a member's card or a promotion.
class RateCategoryFields : public QObject
{
    Q_OBJECT

public:
    RateCategoryFields(ShownStay &stay, Pricing &pricing);
    // Returns all fields in their usual order.
    QList<FormField> fields() const { return categoryFields + partnerFields + QList{cardHolderField}; }
    QList<FormField> partnerFields; // company, member card and promotion; the rate category decides which one is shown
    FormField cardHolderField{};

    // Call after another record was loaded, before showRecord().
    void setPageValues();
    // Call after the record has changed.
    void showRecord();
    // Writes the company's name into the stay, and removes the card if the user has cleared its field. A new card
    // number is only written once the server has found the card.
    void getPageValues();
    // Focuses the field for the company, card or promotion.
    void focusPartnerField();

    CompanyInput *const companyInput;
    MemberCardNumberInput *const vipnoInput;

Q_SIGNALS:
    // The user has found a card, and confirmed that its holder is the guest.
    void cardHolderConfirmedAsGuest(const QVariant &card);
    // The user chose one of the rate codes that the card allows.
    void ratecodeChosen(const QString &code);

private:
    void createFields();
    FormField createRateCategoryField();
    bool isCardEnteredOrOptional() const;
    QString validateCompany() const;
    void handlePromotionEdited();
    void askForRatecode(const QStringList &codes);
    // `isTyped`: the user has entered a number, even if it is the same as before.
    void openMemberSearch(bool isTyped);
    void handleMemberSearchResult(const QString &action, const QVariant &card);

    ShownStay &stay;
    Pricing &pricing;
    ElidedLabel *partnerCaption;
    ElidedLabel *showInfoBody; // the "info" is the name of the card's holder
    SuggestDataInput *promotionInput;
    QList<FormField> categoryFields; // empty if the user selects the rate code or the guest type instead
    // The company in the field, and what it was shown for.
    struct ShownCompany
    {
        double id = 0; // from payingCompanyId()
        const RateKind *payerRateKind = nullptr;
        Num stayId{};
        bool operator==(const ShownCompany &) const = default;
    };
    ShownCompany shownCompany;
    // Always edits the stay itself, even if the form shows one block of a reservation.
    FieldTable *cardAndPromotionFieldTable;
};
