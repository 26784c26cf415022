#pragma once

#include "hotel/member/member.h"
#include "hotel/rate/rate.h"
#include "hotel/rate/stay_rates.h"
#include "screens/stay/stay_step.h"

class CompanyInput;
class ElidedLabel;
class QLineEdit;
class QPushButton;
class ResrvSuggestNumbericTextInput;
class SuggestDataInput;
struct RateKind;
struct VipGuestInfoDto;

// What a night costs, who pays for it, and where the guest comes from.
//
// The category of the rate code decides which fields there are; what it asks for stands in the table of
// hotel/rate/rate_kind.h. The rules of the fields are in three files: rate_step.cpp has the form, rate_choice.cpp what
// a choice of rate or payer brings, member_rate.cpp what a member's card does.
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

    // The guest turned out to be a member, or uses a member's card, or doesn't any more.
    void vipWalkin(const VipGuestInfoDto &member, bool isSelf);
    void vipWalkOut();

Q_SIGNALS:
    // The user goes on, and everything that a stay needs is there.
    void completed();

private:
    void makeFields();
    const RateKind &kind() const;
    RatePartner partner() const;
    SuggestDataInput *rateField() const;
    // What the server knows beside the record.
    void askDetails();
    void showKind();
    void showReason();
    void lock();

    void chooseClass(const QString &rsvClass);
    void categoryChanged();
    void beginKind();
    void rateChosen();
    void takeRateDefaults();
    void askPrice(const QString &rsvClass, const QString &rmtype);
    // Another price that the user types already stays.
    void showPrice(Money price, const QVariant &rate, bool isTyped = false);
    void companyChosen();
    void showNights();
    void showTonight(const QList<RsvRate> &nights);
    void editNights();

    void findMember();
    void takeCard(const QString &cardNo, bool isSelf);
    void grantDeparture(QTime at);
    void takeGrants(const CardGrants &grants);
    void takeRatecode(const QString &code);
    void askCard();

    ElidedLabel *partnerCaption, *showInfoBody, *realRateT, *priceRemark, *agencyOrderNo, *vyRsvNo;
    SuggestDataInput *rateCodeCategoryInput, *rateCodeInput, *coderateHour, *promotionInput;
    CompanyInput *companyInput;
    QLineEdit *vipnoInput;
    ResrvSuggestNumbericTextInput *todayprice;
    QWidget *nightsBox;
    QPushButton *editRsvRateBtn;
    SuggestDataInput *descReasonInput, *packages, *market, *src, *channel, *rsvTypeTi, *salesManInput, *cmscodeInput,
        *marketActivityInput, *codeTransactionInput;

    Money acceptedPrice;
    QString pricedCode;        // the rate code that the price was asked for
    bool priceDue = false;     // the answer is still to come
    Reply<> afterPrice;        // waits for it
    bool priceMissing = false; // the hotel couldn't be asked
    QString preVIPCardNo;      // was found last
    QString cardPackages;      // come with the card, whatever the rate code has
    bool fixedByCard = false;  // the card allows one rate code
    bool defaultsDue = false;  // the rate code's own market and packages are still to come
    Latest price, card, nightly;
};
