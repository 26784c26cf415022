#pragma once

#include "hotel/rate/rate.h"

struct WeekdayPriceChange;

// A table with the prices of a rate code (a price list) for each day and room type, including the user's unsaved
// changes. Days and room types are passed as indexes from 0.
class PriceSheet
{
public:
    PriceSheet() = default;
    PriceSheet(QDate first, int days, const QStringList &rmtypes);

    const QStringList &rmtypes() const { return roomTypes; }
    int days() const { return dayCount; }
    QDate date(int day) const { return firstDay.addDays(day); }

    // Fills a new sheet with the server's prices.
    void load(const QList<CodeRatecodeDetail> &prices);
    // Returns the price that the user has entered, otherwise the price from the server. Unset if there is none.
    Money price(int day, int rmtype) const;
    bool hasPriceChange(int day, int rmtype) const { return editedPrices[cellIndex(day, rmtype)].hasValue(); }
    bool hasPriceChange() const { return changedPriceCount > 0; }
    // Changes a price. If `price` is unset or equal to the server's price, the user's change is reverted.
    void setPrice(int day, int rmtype, Money price);
    void revertPrice(int day, int rmtype) { setPrice(day, rmtype, {}); }

    // Returns the requests that save all changes. One request can set the prices of several weekdays in a period, so
    // days are combined to send as few requests as possible.
    QList<CodeRatecodeDetailDtoS> buildSaveRequests(const CodeRatecode &ratecode) const;
    // To be called after the server has accepted the request.
    void markSaved(const CodeRatecodeDetailDtoS &request);

    // Whether both the user and a colleague have changed this price, to different values. `current` contains the latest
    // prices from the server.
    bool hasConflict(int day, int rmtype, const PriceSheet &current) const;
    // To be called if the user doesn't want to overwrite the prices that colleagues have changed. Takes over the
    // server's latest prices from `current`, and reverts the user's changes that conflict with them.
    void acceptServerPrices(const PriceSheet &current);

private:
    size_t cellIndex(int day, int rmtype) const { return size_t(day) * size_t(roomTypes.size()) + size_t(rmtype); }
    QList<WeekdayPriceChange> changedPeriods(int rmtype) const;

    QDate firstDay;
    int dayCount = 0;
    QStringList roomTypes;
    // By cellIndex(). An edited price is unset if the user hasn't changed it.
    std::vector<Money> serverPrices, editedPrices;
    int changedPriceCount = 0;
};
