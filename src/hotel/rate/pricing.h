#pragma once

#include "base/auto_fill.h"
#include "hotel/member/member.h"
#include "hotel/rate/pending_replies.h"
#include "hotel/rate/price_queries.h"
#include "hotel/stay/stay_query.h"

struct RoomTypeHourDto;

// Determines the price of a stay, or of one block of a reservation. Also updates the values that depend on each other:
// dates, room type, rate category, rate code, company, member, promotion and price. This class works on the record that
// a screen shows, and fetches missing data (price_queries.h). The screen writes the user's choice into the record,
// calls the matching function, and shows the record again on rateFieldsRecalculated():
//     Pricing pricing([this]() -> FMasterDto & { return *stay; });
//     pricing.resetForLoadedStay(received);
//     stay->masterBase.rmtype = rmtype;
//     pricing.handleEditedRateFields();                  // fetches the price of the new room type
//     pricing.checkPricePermission({this, [this] { save(); }}); // once all prices are there and allowed
class Pricing : public QObject, public PricedStay
{
    Q_OBJECT

public:
    explicit Pricing(std::function<FMasterDto &()> stay, RateSelectionCriterion criterion = SelectRateCategory);

    // `received` is the server's record. `block` is a block's index, or -1 for a stay.
    void resetForLoadedStay(const FMasterDto &received, int block = -1);
    // Copies the company or member that pays from another block of the same reservation.
    void copyPayerFromOtherBlock(const Pricing &other);

    // The rate: see pricing.cpp.

    // Called after the user has changed the rate category, rate code, room type or dates in the record.
    void handleEditedRateFields();
    // `rsvClass` is one of StayClass. Saved records keep their class, except for stays in forms that use the guest
    // type.
    void applySelectedStayClass(const QString &rsvClass);
    void applySelectedGuestType(GuestTypeDefinition::Type type);
    // `profile` is a row of the company search; invalid to remove the company.
    void applySelectedCompany(const QVariant &profile);
    void applySelectedRatecode(const QString &code);
    // Calls `answer` with an empty list if the query fails and `failed` isn't set.
    void fetchRatecodes(const Callback<QVariantList> &answer, const Callback<Fault> &failed = {});
    // Calls `allowed` if the server still offers the rate code, or if the record was already saved with it. This check
    // is necessary because the server accepts default codes even if it no longer offers them.
    void checkRatecodeIsOffered(const Callback<> &allowed);
    // Moves the arrival of a guest without a reservation to the current time, because the form may have been opened
    // earlier.
    void setWalkInArrivalToNow();

    // Member cards: see pricing_cards.cpp.

    // Applies a card that the user has selected for a member's rate. `isSelf`: the guest is the card's holder. Other
    // guests may get fewer benefits. `keepsRatecode`: the card doesn't replace the current rate code.
    void applySelectedCard(const QString &cardNo, bool isSelf, bool keepsRatecode = false);
    // Changes the rate to the one for members, and applies their benefits, after a guest turns out to be a member. If
    // members would pay more, the guest keeps the current rate, unless `atAnyPrice` is set.
    void applyMember(const VipGuestInfoDto &member, bool isSelf, bool atAnyPrice = false);
    void removeMember();
    // Applies the benefits of a member card. In a multi-step form for a new reservation, they apply to all blocks,
    // whichever block they were fetched for.
    void applyCardBenefits(const CardBenefits &benefits);
    // Sets the time of departure that a card or company allows.
    void applyAllowedDepartureTime(QTime time);
    // Fetches the name of the card's holder, and the card's benefits if they are missing.
    void fetchCardHolderAndBenefits();
    const QString &cardHolderName() const { return card.holderName; }
    bool isRatecodeFixedByCard() const { return card.isRatecodeFixed; }
    // Whether the record has no rate code yet, because a reply is still missing, for example about a card's rate codes.
    bool isWaitingForRatecode() const { return !pendingReplies.isEmpty() && pricedFields().ratecode.isEmpty(); }

    // The price: see pricing_price.cpp.

    // Sets the price that the user has entered. Replies that are still pending don't replace it.
    void setUserPrice(Money price);
    // Waits for pending replies, and then checks whether the user has the right to grant the price. If so, calls
    // `allowed`; otherwise restores the last allowed price. Without `allowed`, a price that isn't allowed stays in the
    // record, and enteredPriceRejected() is emitted.
    void checkPricePermission(const Callback<> &allowed);
    // If a check is still waiting for replies, it won't call `allowed`.
    void cancelPendingPermissionCheck() { pendingReplies.cancelSave(); }
    // Whether the user has to enter a reason, because the price differs from that of the rate code. Not needed for a
    // price that was already saved without a reason.
    bool requiresPriceReason() const { return isCustomPrice() && pricedFields().realRate != savedPriceWithoutReason; }
    bool needsPriceQueryRetry() const { return hasPriceQueryFailed; }
    void retryPriceQuery();
    // Return an error text if a new day use begins outside the opening hours, or is too long.
    QString dayUseOpeningHoursError(const StayPeriod &days) const;
    QString dayUseDurationError(const StayPeriod &days) const;

Q_SIGNALS:
    void rateFieldsRecalculated();
    // Emitted after this class has changed the arrival or departure. For example, a card allows a later departure.
    void stayDatesAdjustedToRate();
    void stayHoursIncreasedToMinimum(double hours);
    void cardBenefitsApplied(const CardBenefits &benefits);
    // The card allows several rate codes. The user selects one, which is passed to applySelectedRatecode().
    void ratecodeSelectionRequired(const QStringList &codes);
    void rateSelectionRejected(const QString &textKey);
    void enteredPriceRejected();
    void ratecodeNotOffered(const QString &ratecode);
    void higherMemberPriceFound(const VipGuestInfoDto &member, bool isSelf, Money price);
    void queryFailed(const Fault &fault);

private:
    struct AppliedCard
    {
        QString number, holderName;
        bool isRatecodeFixed = false;
    };
    // The rate of a stay, with everything that another choice replaces.
    struct RateTerms
    {
        MasterBase base;
        QString companyDes;
        AppliedCard card;
        Money lastAcceptedPrice;
    };
    // Rates that a member card has replaced: see `replacedTerms`.
    struct TermsBeforeMember
    {
        RateTerms terms;
        VipGuestInfoDto member;
        bool isSelf;
        int rateKindVersion;
    };
    struct TermsBeforeCard
    {
        PriceQuery priceQuery;
        RateTerms terms;
    };
    struct CachedOffer
    {
        PriceQuery query;
        PriceOffer offer;
    };
    struct CardRequest
    {
        QString cardNo;
        bool isSelf, keepsRatecode;
        int rateKindVersion;
    };
    struct RatecodeRequest
    {
        Callback<QVariantList> answer;
        Callback<Fault> failed;
    };
    struct RatecodeCache
    {
        QStringList queryKey;
        std::optional<QVariantList> rows;
        QList<RatecodeRequest> waitingRequests; // for the reply from the server
    };

    // Returns the failure callback for a request whose reply is in `pendingReplies`. `then` is called after a failure.
    Callback<Fault> createFailureHandler(std::function<void()> then = {});
    PendingReplies pendingReplies;

    // Steps of resetForLoadedStay()
    void clearPayerOfOtherRecord();
    void initializeAutoFill();

    // The fields of `autoFill`
    QVariant autoFillFieldValue(const QByteArray &field) const;
    void setAutoFillFieldValue(const QByteArray &field, const QVariant &value);

    // The rate
    void setDatesForStayClass(bool byHour, int nights);
    // After the class of a new stay has changed: a guest who has already shown a member card gets the rate for members.
    void selectMemberRateIfCardKnown(const QString &rsvClass);
    // Steps of handleEditedRateFields(). `previousQuery` is the price query from before the edit.
    void updateFieldsOfRatecode(const PriceQuery &previousQuery);
    void selectHourlyRatecodeIfMissing(const PriceQuery &previousQuery);
    void setRateCategory(const QString &category);
    void copyRateCodesToReservation();
    void resetForNewRateKind();
    void makeAllBlocksFree();
    void restorePricesBeforeFreeRate();
    void applyRateKindDefaults(const RateKind &kind);
    void reportRatecodesFailure(RatecodeCache &cache, const Fault &fault);
    void fetchSelectedRatecodeRow(const std::function<void(const QVariant &row)> &take);
    void applyRatecodeDefaults(const QVariant &ratecode);
    void selectFirstMatchingHourRate(const std::function<bool(const RoomTypeHourDto &offer)> &suits);
    RateTerms currentRateTerms() const;
    void restoreRateTerms(const RateTerms &before);
    void restoreFieldsOfSavedStayClass();
    void returnToSavedStayClass();

    FMasterDto loadedStay;                  // the stay that resetForLoadedStay() has received
    const RateKind *lastRateKind = nullptr; // kind of rate whose defaults were applied last
    int rateKindVersion = 0;                // incremented when the rate kind changes, to ignore earlier replies
    std::shared_ptr<RatecodeCache> ratecodeCache;
    AutoFill autoFill;
    Num autoFillTargetRecordId;   // localId() of the record for autoFill
    QTime overnightDepartureTime; // used again if the user changes a day use to nights
    // Terms that a choice has replaced. They are restored if the user takes the choice back.
    struct
    {
        std::optional<RateTerms> ofSavedStayClass;     // if the user returns to the saved class
        std::optional<TermsBeforeMember> beforeMember; // as soon as the price for members is known, if it is higher
        std::optional<TermsBeforeCard> beforeCard;     // later, if the user removes the card
    } replacedTerms;
    struct
    {
        Num recordSerial; // localId() of the reservation
        QList<RsvSrc> blocks;
    } pricesBeforeFreeRate; // prices to restore if the user selects a free rate by mistake

    // Member cards
    void setCardNumber(const QString &cardNo);
    // Applies the member card that the guest has already shown, after the kind of rate has changed.
    void applyKnownCardToNewRate()
    {
        constexpr bool isSelf = true; // assumed, because the stay only contains the number of the card
        applySelectedCard(stay().masterBase.memberNo, isSelf);
    }
    void applyCardData(const MemberWithCardDto &member, const CardRequest &request);
    // `keepsLowerPrice`: returns to `termsWithoutMember` if members would pay more.
    void changeToMemberRate(const VipGuestInfoDto &member, bool isSelf, const RateTerms &termsWithoutMember,
                            bool keepsLowerPrice);
    // `isCardHolder` is "T" if the guest is the card's holder, otherwise "F".
    void selectHourRateOfMember(const VipGuestInfoDto &member, const QString &isCardHolder);
    void fetchDepartureTimeOfMember(const VipGuestInfoDto &member, const QString &isCardHolder);
    void removeCardFromStay();
    // Removes the member card from a reservation, unless its rate is for members.
    void clearCardUnlessMemberPays(const RateKind &payer);
    bool restoreRateIfMemberPaysMore(Money price);

    AppliedCard card;

    // The price
    void initializePriceOfShownRecord(); // also fetches the price if it isn't known
    void initializeAcceptedPrice();
    bool restoreCachedOffer();
    PriceQuery savedPriceQuery() const;
    void fetchAndApplyPrice();
    // Whether the reply to `query` is still needed. Before it arrives, the user may select something else, or the rate
    // code may turn out to be free of charge.
    bool isPriceWanted(const PriceQuery &query) const;
    void handlePriceQueryFailure(const PriceQuery &query);
    void handlePriceOffer(const PriceQuery &query, const std::optional<PriceOffer> &offer);
    void applyPriceOffer(const PriceOffer &offer);
    void applyPrice(Money price);
    void clearUnneededPriceReason();
    // Sets `rateChanged` and `oldRate`, which tell the server whether the user has changed the price.
    void updatePriceChangeFields();
    void handlePricePermission(Money enteredPrice, bool isAllowed, const Callback<> &allowed);

    PriceQuery lastPriceQuery; // query for the current price
    QList<CachedOffer> offerCache;
    Money lastAcceptedPrice;                      // last price that the server has offered or allowed
    std::optional<Money> savedPriceWithoutReason; // price that was saved without a reason, which is then not required
    bool keepsAgreedPrice = false;                // the price is kept, even if the server offers another one
    bool hasPriceQueryFailed = false;
    PriceOffer hourlyOffer;   // the server's offer for a day use
    int defaultHourCount = 0; // duration that was filled in for a new day use
};
