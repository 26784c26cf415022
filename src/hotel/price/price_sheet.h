#pragma once

#include "hotel/rate/rate.h"

// The prices of a rate code by day and room type: as the hotel has them, and as somebody types them. Days and room
// types count from 0.
class PriceSheet
{
public:
    PriceSheet() = default;
    PriceSheet(QDate first, int days, const QStringList &rmtypes);

    const QStringList &rmtypes() const { return types; }
    int days() const { return dayCount; }
    QDate date(int day) const { return first.addDays(day); }

    void load(const QList<CodeRatecodeDetail> &prices);
    // Unset where nothing has a price yet.
    Money price(int day, int rmtype) const;
    bool isChanged(int day, int rmtype) const { return editedPrices[cellIndex(day, rmtype)].isSet(); }
    bool isChanged() const { return changes > 0; }
    // Nothing, or the price that is there already, takes a change back.
    void setPrice(int day, int rmtype, Money price);

    // What has to be saved, in as few requests as weekdays allow.
    QList<CodeRatecodeDetailDtoS> saveRequests(const CodeRatecode &ratecode) const;
    // The hotel has taken one of them.
    void markSaved(const CodeRatecodeDetailDtoS &request);

    // Another price was typed there than a colleague has set since.
    bool hasConflict(int day, int rmtype, const PriceSheet &now) const;
    // The colleague's price counts there.
    void acceptServerPrices(const PriceSheet &now);

private:
    size_t cellIndex(int day, int rmtype) const { return size_t(day) * size_t(types.size()) + size_t(rmtype); }

    QDate first;
    int dayCount = 0;
    QStringList types;
    std::vector<Money> serverPrices, editedPrices;
    int changes = 0;
};
