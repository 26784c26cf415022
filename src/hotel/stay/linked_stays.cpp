#include "hotel/stay/linked_stays.h"

#include "base/date_parts.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_period.h"

#include "moc_linked_stays.cpp"

RECORDS(BatchModifyDto)

static BatchModifyDto createBatchFormRowForStay(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    BatchModifyDto row;
    copyMatchingFields(base, row);
    row.accnt = base.id;
    row.name = stay.masterGuest.name;
    row.rateCode = base.ratecode;
    row.rateCodeCateGory = base.ratecodeCategory;
    row.realReat = base.realRate; // misspelled on the server
    return row;
}

QList<BatchModifyDto> BatchModifyDto::createRowsForLinkedStays(const FMasterDto &stay)
{
    auto ownRow = createBatchFormRowForStay(stay);
    for (const auto &sharer : stay.masterLiveList)
        ownRow.name += u'/' + sharer.masterGuest.name;
    QList<BatchModifyDto> rows{ownRow};
    for (const auto &other : stay.masterLinkList) {
        const auto &base = other.masterBase;
        const bool isExpectedOrInHouse = base.sta == StaySta::IN_HOUSE || base.sta == StaySta::RESERVED;
        if (other.isDayuse() || other.isWholeReservation() || !isExpectedOrInHouse)
            continue;
        if (other.isMainGuest()) {
            rows.append(createBatchFormRowForStay(other));
            continue;
        }
        // The other stay is that of a sharer in a linked room. If the row of the main guest is already there, the name
        // is added to it.
        const auto &sharer = other;
        for (auto &row : rows)
            if (row.accnt == sharer.masterBase.masterId)
                row.name += u'/' + sharer.masterGuest.name;
    }
    return rows;
}

bool BatchStayChangeValues::isEmpty() const
{
    return !dep.isValid() && !realRate.hasValue() && market.isEmpty() && src.isEmpty();
}

QString BatchStayChangeValues::refusalReason(const FMasterDto &stay) const
{
    const StayFieldLocks locks(stay);
    const auto &rate = RateKind::forCategoryCode(stay.masterBase.ratecodeCategory);
    const bool changesLockedDeparture = dep.isValid() && (locks.isDepartureLocked || stay.isDayuse());
    const bool changesRateOrItsCodes = realRate.hasValue() || !market.isEmpty() || !src.isEmpty();
    const bool changesLockedRate = changesRateOrItsCodes && locks.isRateLocked;
    // The price of a free stay can't be changed. The same applies to long stays, because each of their nights has a
    // price of its own.
    const bool changesFixedPrice = realRate.hasValue() && (rate.isFree() || rate.isLongStay());
    if (changesLockedDeparture || changesLockedRate || changesFixedPrice)
        return "stay_keeps_agreed"; // "The terms of this stay are fixed and can't be changed here."
    auto changedStay = stay;
    applyTo(changedStay);
    const auto &base = changedStay.masterBase;
    // For example, a reservation needs at least one night.
    if (dep.isValid() && StayPeriod{base.arr, base.dep}.nights() < StayDesk::minNights(stay))
        return "outhotel_no_lg_inlivetime"; // "The departure date is before the arrival date."
    if (const auto dateError = pastDepartureDateError(base.dep, stay.masterBase.dep); !dateError.isEmpty())
        return dateError;
    if (rate.isLongStay() && dep.isValid()) // needs no discount reason, because its price can't be changed here
        return longStayTooShortError(StayPeriod{base.arr, base.dep}.nights());
    const auto &priceOfRatecode = base.negoRate;
    const bool needsReason = realRate.hasValue() && base.realRate != priceOfRatecode;
    const bool isReasonMissing = needsReason && base.dscReason.isEmpty();
    return isReasonMissing ? "houseprice_modify_choice_reason" : ""; // "… Select the discount reason."
}

void BatchStayChangeValues::applyTo(FMasterDto &stay) const
{
    auto &base = stay.masterBase;
    if (dep.isValid()) {
        StayPeriod days{base.arr, dateTimeAt(dep, base.dep.time())};
        days.moveSameDayDepartureAfterArrival();
        base.dep = days.dep;
    }
    if (realRate.hasValue()) {
        base.realRate = realRate;
        base.dscReason = realRate == base.negoRate ? QString("") : dscReason;
    }
    if (!market.isEmpty())
        base.market = market;
    if (!src.isEmpty())
        base.src = src;
}
