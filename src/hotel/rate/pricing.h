#pragma once

#include "base/auto_fill.h"
#include "hotel/member/member.h"
#include "hotel/rate/rate_guest_type.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_time.h"
#include "remote/fault.h"

struct RoomTypeHourDto;
struct VipGuestInfoDto;

// What a guest pays for, and what a choice of it changes in the rest: days, room type, category of rates, rate code,
// company, member, promotion and price. It works on the record that a screen shows, a stay or one block of a
// reservation, and asks the hotel for what it must know. The screen writes the user's choice into the record, tells of
// it, and shows the record again when it has changed:
//
//     Pricing pricing([this]() -> FMasterDto & { return *stay; });
//     pricing.load(received);                      // nothing follows from a record that came
//     stay->masterBase.rmtype = typed;
//     pricing.chosen();                            // the price of the other room type is on its way
//     pricing.confirm({this, [this] { save(); }}); // with all prices there, and allowed
class Pricing : public QObject
{
    Q_OBJECT

public:
    // What the form asks for. Of the guest type or the rate code follows the category. For the price alone nothing else
    // is looked up.
    enum InputMode { ByCategory, ByGuestType, ByRatecode, PriceOnly };
    explicit Pricing(std::function<FMasterDto &()> stay, InputMode asks = ByCategory);

    // A stay without a block; `received` is what the hotel has of it.
    void load(const FMasterDto &received, int block = -1);
    // This is another block of the same reservation: who pays is known already.
    void copyPayer(const Pricing &first);

    // Where the record has what is priced.
    struct PricedFields
    {
        QDateTime &arr, &dep;
        QString &rmtype, &upRmtype, &ratecodeCategory, &ratecode, &packages, &dscReason;
        Money &rackRate, &negoRate, &realRate;
        bool &rateChanged;
        Num &oldRate;

        // After an upgrade the guest pays for the room type before it.
        const QString &paidRmtype() const { return upRmtype.isEmpty() ? rmtype : upRmtype; }
        StayTime stayTime() const { return {arr, dep}; }
    };
    PricedFields pricedFields() const;
    const RateKind &rateKind() const { return RateKind::ofCategory(pricedFields().ratecodeCategory); }
    // Who brings the rate along.
    const RateKind &payerRateKind() const;
    InputMode inputMode() const { return formInputMode; }
    // Only where the form asks for it.
    const RateGuestType *guestType() const { return selectedGuestType; }
    // Long stays and those by the hour have rates of their own, whoever comes.
    bool hasSpecialRates() const;
    bool isByHour() const { return block < 0 && stay().isDayuse(); }
    int blockIndex() const { return block; }
    // The price of rooms that have a guest or a number already stands.
    bool isArranged() const;

    // The user's choices. Category, rate code, room type and days stand in the record already.
    void applySelection();
    // "F" by nights, "D" by hours, "L" long, "G" a group. What is stored keeps its class, but for a stay on one page.
    void chooseClass(const QString &rsvClass);
    void chooseGuestType(RateGuestType::Type type);
    // A row of the company search; none when the company was taken out.
    void chooseCompany(const QVariant &profile);
    void chooseRatecode(const QString &code);
    // A card that was found. Others than its holder may get less by it. Who has chosen a rate code with it keeps that.
    void chooseCard(const QString &cardNo, bool isSelf, bool hasRatecode = false);
    // The guest turned out to be a member, or isn't one any more. Who would pay more as a member keeps their rate,
    // unless they want it so.
    void applyMember(const VipGuestInfoDto &member, bool isSelf, bool atAnyPrice = false);
    void removeMember();
    // What the card brought for another block of the reservation.
    void applyCardBenefits(const CardBenefits &grants);
    // A walk-in comes now, whenever the form was begun.
    void setArrivalToNow();
    // A card or company lets the guest leave at another hour.
    void applyDepartureTime(QTime at);

    // What the user may choose of, and what each night costs.
    void listRatecodes(const Callback<QVariantList> &answer, const Callback<Fault> &unknown = {});
    QStringList ratecodeQueryKey() const; // another one, another list
    void listNightlyRates(const Callback<QVariantList> &answer);

    // The user's own price. It stays when the hotel's is still on its way.
    void setUserPrice(Money price);
    // Goes on once everything that was asked is known and the user may give the price; otherwise the price before comes
    // back. Without a reply it only looks at the price, which stays until then.
    void validatePrice(const Callback<> &allowed);
    // Goes on where the hotel still sells the rate code, or has taken it already. Without this it would sell what only
    // the program has filled in.
    void validateRatecode(const Callback<> &allowed);
    // The hotel couldn't be asked, so that the price of another choice would stand there.
    bool isPriceMissing() const { return priceFailed; }
    void retryPrice();
    // Of another room type at the same rate; none where it has no price, or nobody knows.
    void findPrice(const QString &rmtype, const Callback<Money> &answer);
    // A card was found, and what it allows isn't known yet.
    bool isRatecodePending() const { return pendingReplies > 0 && pricedFields().ratecode.isEmpty(); }
    // Another price than the rate code's has its reason; what the hotel has taken without one stays so.
    bool requiresPriceReason() const { return isCustomPrice() && pricedFields().realRate != priceWithoutReason; }

    // Of the member's card; asked for when a record came with one, and what the card brings where that isn't there yet.
    void findCardHolder();
    const QString &cardHolder() const { return card.holder; }
    // The card allows this rate code alone.
    bool isRatecodeFixed() const { return card.isRatecodeFixed; }
    // Why a new stay by the hour can't be sold at its rate, as texts: the hotel rents no rooms then, or none for so
    // long.
    QString openingHoursError(const StayTime &days) const;
    QString durationError(const StayTime &days) const;

Q_SIGNALS:
    void changed();
    // A card lets its holder leave later, or an hour rate begins with more hours.
    void daysChanged();
    void minimumHoursApplied(double least);
    void cardBenefitsApplied(const CardBenefits &grants);
    // The user takes one with chooseRatecode().
    void ratecodesOffered(const QStringList &codes);
    // What the user has to know, as the key of a text.
    void rejected(const QString &textKey);
    // The price will be refused.
    void priceNotAllowed();
    void ratecodeNotOffered(const QString &ratecode);
    void memberPaysMore(const VipGuestInfoDto &member, bool isSelf, Money price);
    void failed(const Fault &fault);

private:
    struct PriceQuery
    {
        QString ratecode, rmtype;
        QDate night; // the first one
        bool byHour = false;
        bool operator==(const PriceQuery &) const = default;
    };
    struct Card
    {
        QString number, holder;
        bool isRatecodeFixed = false;
    };

    struct PriceOffer
    {
        Money price;
        double hours = 0, maxHours = 0; // that it is for, and that can be sold; 0 is no limit
        QString openTime{};
    };

    struct RatecodeCache
    {
        QStringList key; // for whom and when
        std::optional<QVariantList> rows;
        QList<std::pair<Callback<QVariantList>, Callback<Fault>>> pendingCallbacks;
    };

    bool isNew() const;
    bool hasArrangedRooms(const RsvSrc &block) const;
    // A stay on one page that the hotel has already: its codes are no defaults any more.
    bool isExistingStay() const;
    // A reservation on one page is changed as it is made.
    bool appliesAllBenefits() const;
    // Of several blocks that are priced at once the first tells the codes of the whole reservation.
    bool setsReservationCodes() const;
    // The categories whose rate codes may be chosen.
    QStringList offeredCategories() const;
    PriceQuery currentQuery() const;
    bool needsNewPrice(const PriceQuery &before, const PriceQuery &now) const;
    // Another one than the rate code's.
    bool isCustomPrice() const
    {
        return rateKind().price != RateKind::Free && pricedFields().realRate != pricedFields().negoRate;
    }
    // A price that was agreed stays on another day.
    bool isOnlyDateChanged(const PriceQuery &before, const PriceQuery &now) const;
    void resetForRateKind();
    void fetchPrice();
    void fetchOffer(const PriceQuery &wanted, const Callback<std::optional<PriceOffer>> &answer);
    bool keepRateBeforeMember(Money price);
    void applyOffer(const PriceOffer &offer);
    void findHourRate(const std::function<bool(const RoomTypeHourDto &offer)> &suits);
    void applyPrice(Money price);
    void findRatecode(const std::function<void(const QVariant &row)> &take);
    void applyRatecodeDefaults(const QVariant &ratecode);
    void applyCategory(const QString &category);
    void applyRateKindDefaults(const RateKind &kind);
    void setCardNumber(const QString &cardNo);
    void clearCard();
    // A reservation that somebody else pays for has no member any more.
    void clearCardUnlessMemberPays(const RateKind &payer);
    bool hasNegotiatedRate() const;

    // An answer counts while the record is the one that it was asked for, and a save waits for it.
    template <class F>
    auto trackReply(F take);
    Callback<Fault> trackFailure(std::function<void()> then = {});

    const std::function<FMasterDto &()> stay;
    const InputMode formInputMode;
    const RateGuestType *selectedGuestType;
    int block = -1;
    QTime defaultDepartureTime;
    char handledCategoryFlag = 0;                        // of the category that was handled last
    FMasterDto serverStay;                               // as the hotel has it
    PriceQuery pricedQuery;                              // what the price belongs to
    QList<std::pair<PriceQuery, PriceOffer>> offerCache; // that the hotel has told for this record
    Money allowedPrice;                                  // the price that was allowed last
    std::optional<Money> priceWithoutReason;             // the hotel's own, such as that of added nights
    bool isPriceAgreed = false;                          // and stays, whatever the hotel asks for
    QVariant selectedCompany;                            // the chosen row
    Card card;
    AutoFill autoFill;
    Num autoFillRecord;     // the record
    PriceOffer hourlyOffer; // what a stay by the hour is sold for
    int defaultHours = 0;   // of a new day use: those that nobody typed
    bool priceFailed = false;
    struct SaleTerms
    {
        MasterBase base;
        QString companyDes;
        Card card;
        Money allowedPrice;
    };
    SaleTerms currentTerms() const;
    void restoreTerms(const SaleTerms &before);
    std::optional<SaleTerms> originalTerms; // of a stay for which another class is looked at
    struct TermsBeforeMember;
    std::shared_ptr<TermsBeforeMember> termsBeforeMember; // until the member's price is known
    std::optional<std::pair<PriceQuery, SaleTerms>>
        termsBeforeCard; // how a stay with a price of its own was sold without it
    struct
    {
        Num stay;
        QList<RsvSrc> blocks;
    } pricesBeforeFree; // before the reservation became complimentary

    int recordNumber = 0;   // counts them
    int rateKindNumber = 0; // and the choices of another kind of rates: what was asked for one isn't for the next
    int pendingReplies = 0;
    Callback<> afterPendingReplies;
    std::shared_ptr<RatecodeCache> ratecodeCache;
};

template <class F>
auto Pricing::trackReply(F take)
{
    ++pendingReplies;
    return [this, asked = recordNumber, take](const auto &...answer) {
        if (asked != recordNumber)
            return;
        take(answer...);
        if (--pendingReplies == 0)
            std::exchange(afterPendingReplies, {})();
    };
}
