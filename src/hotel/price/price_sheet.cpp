#include "hotel/price/price_sheet.h"

#include "hotel/price/price_setting.h"

PriceSheet::PriceSheet(QDate first, int days, const QStringList &rmtypes)
    : firstDay(first)
    , dayCount(days)
    , roomTypes(rmtypes)
    , serverPrices(size_t(days) * size_t(rmtypes.size()))
    , editedPrices(serverPrices.size())
{}

void PriceSheet::load(const QList<CodeRatecodeDetail> &prices)
{
    QHash<QString, int> rmtypeIndexes;
    for (int i = 0; i < roomTypes.size(); ++i)
        rmtypeIndexes.insert(roomTypes[i], i);
    for (const auto &price : prices) {
        const auto day = firstDay.daysTo(price.date.date());
        const int rmtype = rmtypeIndexes.value(price.rmtype, -1);
        const bool isInSheet = rmtype >= 0 && day >= 0 && day < dayCount;
        const auto &roomPrice = price.rate1;
        if (isInSheet)
            serverPrices[cellIndex(int(day), rmtype)] = roomPrice;
    }
}

Money PriceSheet::price(int day, int rmtype) const
{
    const auto index = cellIndex(day, rmtype);
    return editedPrices[index].hasValue() ? editedPrices[index] : serverPrices[index];
}

void PriceSheet::setPrice(int day, int rmtype, Money price)
{
    const auto index = cellIndex(day, rmtype);
    const bool wasChanged = editedPrices[index].hasValue();
    editedPrices[index] = price == serverPrices[index] ? Money() : price;
    const bool isChanged = editedPrices[index].hasValue();
    changedPriceCount += int(isChanged) - int(wasChanged); // adds 1, 0 or -1
}

// Returns the user's changes for a room type, with one price for each weekday in a period. For example, a single period
// can change the prices of all weekends in a season.
QList<WeekdayPriceChange> PriceSheet::changedPeriods(int rmtype) const
{
    QList<WeekdayPriceChange> periods;
    WeekdayPriceChange period; // begins with the next changed day
    // For each weekday, the price that it has in the period: empty if it is unchanged, and unset if the period has no
    // such day yet.
    std::array<std::optional<QString>, 7> pricesInPeriod;
    for (int day = 0; day < dayCount; ++day) {
        const auto weekday = size_t(weekdayFromSunday(date(day)));
        const auto price = editedPrices[cellIndex(day, rmtype)].toString(); // empty if the day is unchanged
        // For example, all Mondays of a period get the same price. So a Monday with another price ends the period.
        const bool endsPeriod = pricesInPeriod[weekday] && *pricesInPeriod[weekday] != price;
        if (endsPeriod) {
            periods += period;
            period = {};
            pricesInPeriod = {};
        }
        const bool isChanged = !price.isEmpty();
        if (isChanged) {
            if (!period.begin.isValid())
                period.begin = date(day).startOfDay();
            period.end = date(day).startOfDay();
            period.prices[weekday] = price;
        }
        const bool hasPeriodBegun = period.begin.isValid();
        if (hasPeriodBegun)
            pricesInPeriod[weekday] = price;
    }
    if (period.begin.isValid())
        periods += period;
    return periods;
}

QList<CodeRatecodeDetailDtoS> PriceSheet::buildSaveRequests(const CodeRatecode &ratecode) const
{
    // Room types with the same changes share a request.
    QList<WeekdayPriceChange> periods;
    for (int rmtype = 0; rmtype < roomTypes.size(); ++rmtype)
        for (auto period : changedPeriods(rmtype)) {
            const auto samePeriod = std::find_if(periods.begin(), periods.end(), [&](const WeekdayPriceChange &other) {
                return other.begin == period.begin && other.end == period.end && other.prices == period.prices;
            });
            if (samePeriod == periods.end()) {
                period.rmtypes = roomTypes[rmtype];
                periods += period;
            } else {
                samePeriod->rmtypes += u',' + roomTypes[rmtype];
            }
        }
    QList<CodeRatecodeDetailDtoS> requests;
    for (const auto &period : std::as_const(periods))
        requests += period.toRequest(ratecode);
    return requests;
}

void PriceSheet::markSaved(const CodeRatecodeDetailDtoS &request)
{
    const auto rmtypes = request.rmtypes.split(u',');
    for (const auto &weekdayPrice : request.sDetails) {
        const Money savedPrice = weekdayPrice.rate1.toDouble();
        for (int day = 0; day < dayCount; ++day) {
            const bool isInPeriod = date(day) >= request.dateBegin.date() && date(day) <= request.dateEnd.date();
            if (!isInPeriod || weekdayFromSunday(date(day)) != weekdayPrice.week.toInt())
                continue;
            for (const auto &code : rmtypes) {
                const int rmtype = int(roomTypes.indexOf(code));
                if (rmtype < 0) // the user has opened another sheet before the reply arrived
                    continue;
                // While the request was sent, the user may have entered yet another price, which is kept.
                if (editedPrices[cellIndex(day, rmtype)] == savedPrice)
                    revertPrice(day, rmtype);
                serverPrices[cellIndex(day, rmtype)] = savedPrice;
            }
        }
    }
}

bool PriceSheet::hasConflict(int day, int rmtype, const PriceSheet &current) const
{
    const auto index = cellIndex(day, rmtype);
    const auto &latestServerPrice = current.serverPrices[index];
    const bool hasColleagueChangedPrice = latestServerPrice != serverPrices[index];
    return hasPriceChange(day, rmtype) && hasColleagueChangedPrice && latestServerPrice != editedPrices[index];
}

void PriceSheet::acceptServerPrices(const PriceSheet &current)
{
    for (int day = 0; day < dayCount; ++day)
        for (int rmtype = 0; rmtype < roomTypes.size(); ++rmtype)
            if (hasConflict(day, rmtype, current))
                revertPrice(day, rmtype);
    serverPrices = current.serverPrices;
}
