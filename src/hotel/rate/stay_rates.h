#pragma once

#include "hotel/rate/rate.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"

// The nights of a stay and their prices.

// Returns the number of nights, or 0 if the guest leaves on the day of arrival.
int countNights(const FMasterDto &stay);
// Returns the room type that the guest pays for. After an upgrade, this is the previous one.
QString paidRmtype(const FMasterDto &stay);

// The member or company for whom rate codes are searched. `categoryFlag` decides which of the two is used.
struct RateCustomer
{
    QString rateCategoryFlag;
    QString cardNo;              // number of a member's card
    Num companyId;               // id of a company or a booking centre
    bool isGroupCompany = false; // whether the company was selected from those of the hotel group
};

// Returns the criteria to search rate codes for a stay. For a guest in house, they cover the nights from today on, and
// for a reservation all nights.
RateQueryDto makeRatecodeSearchQuery(const FMasterDto &stay, const RateCustomer &partner);
RateQueryDto makeHourRatecodeQuery(const FMasterDto &stay);

// Returns the nights that are added by a later departure. Each night has the price of its day in `prices`, or `rate` if
// there is none.
QList<RsvRate> createRatesForAddedNights(const QDateTime &oldDeparture, const QDateTime &newDeparture, Money rate,
                                         const QList<CodeRatecodeDetail> &prices = {});
// Users need a special right to grant a rate that is lower than the regular price. Returns the most expensive night to
// check this right. Empty if no night costs more than `rate`, or if the guest doesn't pay more than `rate` now.
std::optional<CodeRatecodeDetail> mostExpensiveNightToApprove(Money rate, Money paidNow,
                                                              const QList<CodeRatecodeDetail> &prices);
// Returns the first night from today on that has no price. Its price is 0, or the rate code ends before this night.
// Invalid if all nights have a price, or if the server has no nightly prices for the stay.
QDate firstUnpricedNight(const QVariantList &nights, const StayPeriod &days, const QDate &today);
// Whether the row has the price of a night. Other rows belong to market activities, which change this price.
bool isNightPriceRow(const QVariant &night);
