#pragma once

#include "hotel/rate/rate.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_time.h"

// The days of a stay and what they cost.

// Calendar days, 0 for a departure on the day of arrival.
int nightsOf(const FMasterDto &stay);
// The room type that is paid for.
QString pricedRmtype(const FMasterDto &stay);

// For whom rate codes are looked for; the flag of the rate-code category decides which of them counts.
struct RatePartner
{
    QString categoryFlag;
    QString cardNo;              // of a member
    Num companyId;               // a company or a booking centre
    bool isGroupCompany = false; // chosen among those of the hotel group
};

// The question for the rate codes that a stay may have: of somebody in the house for the nights from today on, of a
// reservation for all.
RateQueryDto makeRateQuery(const FMasterDto &stay, const RatePartner &partner);
RateQueryDto makeHourRateQuery(const FMasterDto &stay);

// The nights that a later departure adds. Each costs what the rate code says of its day, or else the given rate.
QList<RsvRate> addedNights(const QDateTime &oldDeparture, const QDateTime &newDeparture, Money rate,
                           const QList<CodeRatecodeDetail> &prices = {});
// The dearest night, for which one rate a night has to be allowed. What the guest pays now was allowed already.
std::optional<CodeRatecodeDetail> nightRequiringApproval(Money rate, Money paidNow,
                                                         const QList<CodeRatecodeDetail> &prices);
// A night without a price from today on, of those that are reserved at one or of those after the rate code's last;
// invalid when there is none, or the hotel keeps no prices by night for the stay.
QDate firstUnpricedNight(const QVariantList &nights, const StayTime &days, const QDate &today);
// What a night costs, or what a market activity changes in that.
bool isRoomRate(const QVariant &night);
