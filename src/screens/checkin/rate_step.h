#pragma once

#include "hotel/rate.h"
#include "hotel/stay_rates.h"
#include "screens/stay/stay_step.h"

#include <QLineEdit>

class ElidedLabel;
class ResrvSuggestNumbericTextInput;
class SuggestDataInput;
class SuggestDataInputNumber;
struct RateKind;

// What a night costs, who pays for it, and where the guest comes from.
//
// The category of the rate code decides which fields there are; what it asks for stands in the table of
// hotel/rate_kind.h.
class MasterStepContainer3 : public StayStep
{
    Q_OBJECT

public:
    explicit MasterStepContainer3(ShownStay &stay);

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
    const RateKind &kind() const;
    RatePartner partner() const;
    void chooseClass(const QString &rsvClass);
    void categoryChanged();
    void showKind();
    void rateChosen();
    void askPrice(const QString &rsvClass, const QString &rmtype);
    void showPrice(Money price, const QVariant &rate);
    void companyChosen();
    void showReason();
    void showNights();
    void lock();

    ElidedLabel *partnerCaption;
    SuggestDataInput *rateCodeCategoryInput, *rateCodeInput, *coderateHour, *promotionInput;
    SuggestDataInputNumber *companyInput;
    QLineEdit *vipnoInput;
    ResrvSuggestNumbericTextInput *todayprice;
    SuggestDataInput *descReasonInput, *packages, *market, *src, *channel, *rsvTypeTi, *salesManInput, *cmscodeInput;

    Money acceptedPrice;
    Latest price;
};
