#pragma once

#include "hotel/rate/rate.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"

// The nights of a stay and their prices.

// Returns the number of nights, or 0 if the guest leaves on the day of arrival.
int countNights(const FMasterDto &stay);
// Returns the room type that the guest pays for. After an upgrade, this is the previous one.
QString paidRmtype(const FMasterDto &stay);

// The member or company for whom rate codes are searched. `rateCategoryFlag` decides which of the two is used.
struct RateCustomer
{
    QString rateCategoryFlag;    // one of RateFlag
    QString cardNo;              // number of a member's card
    Num companyId{};             // id of a company or a booking centre
    bool isGroupCompany = false; // whether the company was selected from those of the hotel group
};

// Returns the criteria to search the rate codes that are available for a stay. For a reservation, all nights are
// searched. If the guest is already in the house, only the nights from today on are searched.
RateQueryDto makeRatecodeSearchQuery(const FMasterDto &stay, const RateCustomer &customer);
RateQueryDto makeHourRatecodeQuery(const FMasterDto &stay);

// Returns the nights that are added by a later departure. Each night has the price of its day in `prices`, or `rate` if
// there is none.
QList<RsvRate> createRatesForAddedNights(const QDateTime &oldDeparture, const QDateTime &newDeparture, Money rate,
                                         const QList<CodeRatecodeDetail> &prices = {});
// Returns the night for which the user needs a special right to grant `newRate`: the most expensive one in `prices`.
// Returns nothing if the right isn't needed, because `newRate` isn't lower than the guest's current rate, or not lower
// than the price of any night.
std::optional<CodeRatecodeDetail> mostExpensiveNightToApprove(Money newRate, Money currentRate,
                                                              const QList<CodeRatecodeDetail> &prices);
// Returns the first night from today on for which the server has no price or the price 0. For example, the rate code
// may have ended before this night. Returns an invalid date if all nights have a price, or if `nights` is empty.
QDate firstUnpricedNight(const QVariantList &nights, const StayPeriod &days, const QDate &today);
// Whether the row contains the price of a night. Other rows belong to promotions ("market activities"), which change
// this price.
bool isNightPriceRow(const QVariant &night);
