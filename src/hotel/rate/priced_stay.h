#pragma once

#include "hotel/rate/guest_type_definition.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"

// The values that determine the server's price. If one of them changes, Pricing fetches the price again.
struct PriceQuery
{
    QString ratecode, rmtype;
    QDate firstNight;
    bool byHour = false;
    bool operator==(const PriceQuery &) const = default;
};

// The record that a form sells: a stay, or one block of a reservation (rooms of the same type and rate). Answers
// questions about its rate, without the server and without changing the record. The derived class Pricing changes it.
class PricedStay
{
public:
    // What the user selects in the form. If this is the guest type or the rate code, the rate category follows from it.
    // With FetchPriceOnly, the user selects none of them: the rate code is given, and nothing but its price is fetched.
    enum RateSelectionCriterion { SelectRateCategory, SelectGuestType, SelectRatecode, FetchPriceOnly };
    PricedStay(std::function<FMasterDto &()> stay, RateSelectionCriterion criterion);
    RateSelectionCriterion rateSelectionCriterion() const { return formRateSelectionCriterion; }

    const FMasterDto &record() const { return stay(); }
    int blockIndex() const { return currentBlockIndex; } // -1 for a stay
    bool isBlock() const { return currentBlockIndex >= 0; }
    // Whether the guest type determines who pays, and not the rate category. This is so in single-page forms, which
    // also show all blocks at once, and in the form that changes a stay from nights to hours or back.
    bool usesGuestType() const { return selectedGuestType; }
    // References to the fields of the stay or block that determine the price. To change the record, assign to them.
    struct PricedFields
    {
        QDateTime &arr, &dep;
        QString &rmtype, &upRmtype, &ratecodeCategory, &ratecode, &packages, &dscReason;
        // Prices of the next night, or of the day use: `negoRate` is that of the rate code, and `realRate` that of the
        // guest. The server charges a changed `realRate` for all nights to come. If it equals the rate code's price,
        // each night costs the rate code's price for its date.
        Money &rackRate, &negoRate, &realRate;
        bool &rateChanged; // whether the user has entered another price than the rate code's
        Num &oldRate;      // the rate code's price in this case

        // Returns the room type that the guest pays for. After an upgrade, that is the previous type.
        const QString &paidRmtype() const { return upRmtype.isEmpty() ? rmtype : upRmtype; }
        StayPeriod stayPeriod() const { return {arr, dep}; }
    };
    PricedFields pricedFields() const;
    PriceQuery priceQuery() const;

    const RateKind &rateKind() const { return RateKind::forCategoryCode(pricedFields().ratecodeCategory); }
    // Returns the kind of rate that determines who pays: the guest, a member or a company. If the form uses the guest
    // type, the kind depends on this type instead of the rate category.
    const RateKind &payerRateKind() const;
    // The selected row of the company search; invalid if no company was selected.
    const QVariant &company() const { return selectedCompany; }
    // Null unless usesGuestType().
    const GuestTypeDefinition *guestType() const { return selectedGuestType; }
    QStringList ratecodeListCacheKey() const; // if this key changes, the list of rate codes is out of date

    bool isNew() const;
    bool isSoldByHour() const { return !isBlock() && stay().isDayuse(); }
    // Whether this is a long stay or a day use. Their rates are the same for all guests.
    bool isLongStayOrDayUse() const;
    // Whether rooms of the block have a guest or a number already, so that their price is fixed.
    bool hasBlockAssignedRooms() const;
    // Whether the rate was agreed with a group, a company or the booking centre.
    bool hasNegotiatedRate() const;
    // Whether the price differs from that of the rate code.
    bool isCustomPrice() const;

protected:
    bool hasAssignedRooms(const RsvSrc &block) const;
    // Whether this is a saved stay in a form that uses the guest type. Its codes are no longer replaced by defaults.
    bool isSavedStayWithGuestType() const;
    // Whether the record gets all benefits of a member card. This is the case for new records, and in single-page forms
    // also for saved reservations.
    bool appliesAllCardBenefits() const;
    // Whether this is a block in a single-page form, or in a multi-step form, which shows one block at a time. Only
    // single-page forms have a field for the guest type.
    bool isSinglePageReservation() const { return isBlock() && usesGuestType(); }
    bool isMultiStepReservation() const { return isBlock() && !usesGuestType(); }
    // Whether the current block determines the codes of the whole reservation. In single-page forms, which price all
    // blocks at once, only the first block does.
    bool setsReservationCodes() const;
    bool needsNewPrice(const PriceQuery &before, const PriceQuery &now) const;
    // Whether a price that was agreed with the guest is kept, because only the date has changed.
    bool shouldKeepAgreedPrice(const PriceQuery &before, const PriceQuery &now) const;

    const std::function<FMasterDto &()> stay; // returns the record that the form shows at the moment
    const RateSelectionCriterion formRateSelectionCriterion;
    const GuestTypeDefinition *selectedGuestType; // null if the form doesn't use the guest type
    int currentBlockIndex = -1;                   // -1 for a stay
    QVariant selectedCompany;
};
