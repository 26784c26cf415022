#pragma once

#include "screens/stay/shown_stay.h"

class ButtonBar;
class CompanyInput;
class ElidedLabel;
class FieldTable;
class Pricing;
class QLineEdit;
class QPushButton;
class ResrvSuggestNumbericTextInput;
class SuggestDataInput;

// The fields for what a night costs, who pays for it, and where the guest comes from. The forms of a stay lay the
// tables out, together or apart; here they follow each other, by what hotel/rate/pricing.h works out.
class RateFields : public QObject
{
    Q_OBJECT

public:
    // Who has the right may change rates.
    RateFields(ShownStay &stay, Pricing &pricing, const char *right);

    // After another record, or another of its blocks, came.
    void setPageValues();
    // The descriptions; the record has the codes already.
    void getPageValues();
    // A step with them is shown.
    void opened();
    // What the record has now; a field that is typed in keeps its text until it is left.
    void showRecord();

    FieldTable *rates, *sales;
    // Where the prices follow from the type of guest: its choice, the company that it may ask for, and apart from the
    // rest what the nights of a stored stay cost.
    ButtonBar *guestGroup = nullptr;
    FieldTable *payer = nullptr, *perNights = nullptr;
    // A code by its name in the record.
    SuggestDataInput *input(QByteArrayView name) const;
    CompanyInput *const companyInput;
    QLineEdit *const vipnoInput;
    ResrvSuggestNumbericTextInput *const todayprice;

Q_SIGNALS:
    // The holder of this card is the guest.
    void holderChosen(const QVariant &card);
    // The prices of single nights were changed: the record has to be read again.
    void nightsEdited();

private:
    void makeRates();
    void makeSales();
    void goToPartner();
    // The summaries, too.
    void showEdited();
    void lock();
    void showNights();
    void showTonight(const QVariantList &nights);
    void editNights();
    void findMember();

    ShownStay &stay;
    Pricing &pricing;
    const char *const right;
    QList<FieldTable *> tables() const;

    ElidedLabel *partnerCaption, *showInfoBody, *realRateT, *agreementPrice, *reasonCaption = nullptr, *priceRemark,
                                                                             *agencyOrderNo, *vyRsvNo;
    SuggestDataInput *promotionInput;
    QPushButton *editRsvRateBtn;

    double shownCompany = 0;
    QString shownCard, shownPromotion;
    Money shownPrice;
    QStringList listedFor; // the rate codes
    Latest nightly;
};
