#include "hotel/price/price_sheet.h"

#include "hotel/price/price_setting.h"

namespace {

int weekdayOf(QDate day) { return day.dayOfWeek() % 7; }

} // namespace

PriceSheet::PriceSheet(QDate first, int days, const QStringList &rmtypes)
    : firstDay(first)
    , dayCount(days)
    , roomTypes(rmtypes)
    , serverPrices(size_t(days) * size_t(rmtypes.size()))
    , editedPrices(serverPrices)
{}

void PriceSheet::load(const QList<CodeRatecodeDetail> &prices)
{
    QHash<QString, int> rmtypeIndexes;
    for (int i = 0; i < roomTypes.size(); ++i)
        rmtypeIndexes.insert(roomTypes[i], i);
    for (const auto &price : prices) {
        const auto day = firstDay.daysTo(price.date.date());
        if (const int rmtype = rmtypeIndexes.value(price.rmtype, -1); rmtype >= 0 && day >= 0 && day < dayCount)
            serverPrices[cellIndex(int(day), rmtype)] = price.rate1;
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
    changedPriceCount -= editedPrices[index].hasValue();
    editedPrices[index] = price == serverPrices[index] ? Money() : price;
    changedPriceCount += editedPrices[index].hasValue();
}

// A request contains a price for each weekday in a period. So a single request can change, for example, the prices of
// all weekends in a season.
QList<CodeRatecodeDetailDtoS> PriceSheet::buildSaveRequests(const CodeRatecode &ratecode) const
{
    QList<WeekdayPriceChange> periods;
    for (int rmtype = 0; rmtype < roomTypes.size(); ++rmtype) {
        WeekdayPriceChange period;
        std::array<bool, 7> hasUnchangedDay{};
        const auto finishPeriod = [&] {
            if (!period.begin.isValid())
                return;
            const auto equalPeriod = std::find_if(periods.begin(), periods.end(), [&](const WeekdayPriceChange &other) {
                return other.begin == period.begin && other.end == period.end && other.prices == period.prices;
            });
            if (equalPeriod == periods.end()) {
                period.rmtypes = roomTypes[rmtype];
                periods += period;
            } else {
                equalPeriod->rmtypes += u',' + roomTypes[rmtype];
            }
            period = {};
            hasUnchangedDay = {};
        };
        for (int day = 0; day < dayCount; ++day) {
            const auto weekday = size_t(weekdayOf(date(day)));
            const auto price = editedPrices[cellIndex(day, rmtype)].toString();
            const auto &priceOfWeekday = period.prices[weekday];
            // A request sets the same price for all days with this weekday. A different price needs a new request.
            const bool wouldChangeEarlierDay = priceOfWeekday.isEmpty() && !price.isEmpty() && hasUnchangedDay[weekday];
            const bool hasOtherPrice = !priceOfWeekday.isEmpty() && priceOfWeekday != price;
            if (wouldChangeEarlierDay || hasOtherPrice)
                finishPeriod();
            hasUnchangedDay[weekday] |= price.isEmpty() && period.begin.isValid();
            if (price.isEmpty())
                continue;
            if (!period.begin.isValid())
                period.begin = date(day).startOfDay();
            period.end = date(day).startOfDay();
            period.prices[weekday] = price;
        }
        finishPeriod();
    }
    QList<CodeRatecodeDetailDtoS> requests;
    for (const auto &period : std::as_const(periods))
        requests += period.toRequest(ratecode);
    return requests;
}

void PriceSheet::markSaved(const CodeRatecodeDetailDtoS &request)
{
    const auto rmtypes = request.rmtypes.split(u',');
    for (const auto &detail : request.sDetails)
        for (int day = 0; day < dayCount; ++day)
            if (date(day) >= request.dateBegin.date() && date(day) <= request.dateEnd.date() &&
                weekdayOf(date(day)) == detail.week.toInt())
                for (const auto &code : rmtypes) {
                    const int rmtype = int(roomTypes.indexOf(code));
                    const Money price = detail.rate1.toDouble();
                    if (editedPrices[cellIndex(day, rmtype)] == price)
                        setPrice(day, rmtype, {});
                    serverPrices[cellIndex(day, rmtype)] = price;
                }
}

bool PriceSheet::hasConflict(int day, int rmtype, const PriceSheet &current) const
{
    const auto index = cellIndex(day, rmtype);
    return editedPrices[index].hasValue() && current.serverPrices[index] != serverPrices[index] &&
           current.serverPrices[index] != editedPrices[index];
}

void PriceSheet::mergeServerPrices(const PriceSheet &current)
{
    for (int day = 0; day < dayCount; ++day)
        for (int rmtype = 0; rmtype < roomTypes.size(); ++rmtype)
            if (hasConflict(day, rmtype, current))
                setPrice(day, rmtype, {});
    serverPrices = current.serverPrices;
}
