#pragma once

#include "screens/stay/shown_stay.h"
#include "ui/forms/form.h"

class CompanyInput;
class ElidedLabel;
class Pricing;
class QLineEdit;
class QPushButton;
class ResrvSuggestNumbericTextInput;
class SuggestDataInput;

// The fields for what a night costs, who pays for it, and where the guest comes from. The steps of a stay lay them out,
// in one form or several; here they follow each other, by what hotel/rate/pricing.h works out.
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

    QList<FieldCheck> rateChecks() const, salesChecks() const;

    ElidedLabel *partnerCaption, *showInfoBody, *realRateT, *priceRemark, *agencyOrderNo, *vyRsvNo;
    SuggestDataInput *rateCodeCategoryInput, *rateCodeInput, *coderateHour, *promotionInput;
    CompanyInput *companyInput;
    QLineEdit *vipnoInput;
    ResrvSuggestNumbericTextInput *todayprice;
    QWidget *nightsBox;
    SuggestDataInput *descReasonInput, *packages, *market, *src, *channel, *rsvTypeTi, *salesManInput, *cmscodeInput,
        *marketActivityInput, *codeTransactionInput;

Q_SIGNALS:
    // The holder of this card is the guest.
    void holderChosen(const QVariant &card);
    // The prices of single nights were changed: the record has to be read again.
    void nightsEdited();

private:
    void makeFields();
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
    QPushButton *editRsvRateBtn;

    struct Code
    {
        SuggestDataInput *field;
        std::function<QString &()> stored;
        QString shown{}; // of the record
    };
    std::vector<Code> codes;
    double shownCompany = 0;
    QString shownCard;
    Money shownPrice;
    QStringList listedFor; // the rate codes
    Latest nightly;
};
