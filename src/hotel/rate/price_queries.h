#pragma once

#include "base/callback.h"
#include "hotel/rate/priced_stay.h"
#include "remote/fault.h"

struct CodeRatecodeDetail;

// Requests to the server for prices and rate codes. A stay gets each new price through these functions.

// The price of a night, or of a day use.
struct PriceOffer
{
    Money price;
    double includedHours = 0, maxHours = 0; // duration for this price, and maximum; 0 is unlimited
    QString openTime{};                     // when a day use can begin, such as "08:00-12:00"; empty for any time
};

// Fetches the price of the first night or of the day use; nothing if the rate code has no price for the room type.
void fetchPriceOffer(const PricedStay &stay, const PriceQuery &wanted,
                     const Callback<std::optional<PriceOffer>> &answer);
// Fetches the price of another room type at the same rate; unset if there is none or the query fails.
void fetchPriceOfRoomType(const PricedStay &stay, const QString &rmtype, const Callback<Money> &answer);
// Fetches the prices of all nights, as rows for the drop-down list of the price.
void fetchNightlyRates(const PricedStay &stay, const Callback<QVariantList> &answer);
// Fetches the prices of nights that a guest stays longer.
void fetchPricesOfAddedNights(const FMasterDto &stay, QDate firstNight, QDate departure,
                              const Callback<QList<CodeRatecodeDetail>> &answer);
// Fetches the rate codes that the user can select. Use Pricing::fetchRatecodes(), which caches them.
void fetchOfferedRatecodes(const PricedStay &stay, const Callback<QVariantList> &answer, const Callback<Fault> &failed);
