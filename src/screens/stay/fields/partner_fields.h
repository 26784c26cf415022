#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_table.h"

class CardNumberInput;
class CompanyInput;
class ElidedLabel;
class SuggestDataInput;

// Who brings a rate along, as fields for a form: the category of rates, and by it a company, a member's card or a
// promotion.
class PartnerFields : public QObject
{
    Q_OBJECT

public:
    PartnerFields(ShownStay &stay, Pricing &pricing);
    const QList<FormField> &fields() const { return rows; }

    // After another record came; follow() shows the rest.
    void setPageValues();
    // The record has changed.
    void updateFields();
    // Only a card that was found counts.
    void getPageValues();
    // Who pays comes next, before the rates that they may have.
    void focusPartnerField();

    CompanyInput *const companyInput;
    CardNumberInput *const vipnoInput;

Q_SIGNALS:
    // The holder of this card is the guest.
    void cardHolderChosen(const QVariant &card);
    // Of several that the card allows.
    void ratecodeChosen(const QString &code);

private:
    FormField makeCategoryField();
    void findMember(bool isTyped);

    ShownStay &stay;
    Pricing &pricing;
    ElidedLabel *partnerCaption, *showInfoBody;
    SuggestDataInput *promotionInput;
    QList<FormField> rows;
    std::tuple<double, const RateKind *, Num> shownCompany{};
    FieldTable *codeFields; // of the stay, while a form shows one of its blocks
};
