#pragma once

#include "screens/stay/stay_step.h"

class CompanyInput;
class ElidedLabel;
class Pricing;
class QLineEdit;
class QPushButton;
class ResrvSuggestNumbericTextInput;
class SuggestDataInput;

// What a night costs, who pays for it, and where the guest comes from. What a choice changes in the rest is worked out
// by hotel/rate/pricing.h.
class MasterStepContainer3 : public StayStep
{
    Q_OBJECT

public:
    MasterStepContainer3(ShownStay &stay, Pricing &pricing);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;
    bool closing() override;
    // Whether the user may give this price; the answer may need the server.
    void confirm(const Reply<> &allowed) override;

Q_SIGNALS:
    // The user goes on, and everything that a stay needs is there.
    void completed();

private:
    void makeFields();
    void showRecord();
    // The summaries, too.
    void showEdited();
    void lock();
    // What the server knows beside the record.
    void askDetails();
    void showNights();
    void showTonight(const QVariantList &nights);
    void editNights();
    void findMember();

    Pricing &pricing;
    ElidedLabel *partnerCaption, *showInfoBody, *realRateT, *priceRemark, *agencyOrderNo, *vyRsvNo;
    SuggestDataInput *rateCodeCategoryInput, *rateCodeInput, *coderateHour, *promotionInput;
    CompanyInput *companyInput;
    QLineEdit *vipnoInput;
    ResrvSuggestNumbericTextInput *todayprice;
    QWidget *nightsBox;
    QPushButton *editRsvRateBtn;
    SuggestDataInput *descReasonInput, *packages, *market, *src, *channel, *rsvTypeTi, *salesManInput, *cmscodeInput,
        *marketActivityInput, *codeTransactionInput;

    struct Code
    {
        SuggestDataInput *field;
        QString MasterBase::*stored;
        QString shown{}; // of the record
    };
    std::vector<Code> codes;
    double shownCompany = 0;
    QString shownCard;
    Money shownPrice;
    QStringList listedFor; // the rate codes
    Latest nightly;
};
