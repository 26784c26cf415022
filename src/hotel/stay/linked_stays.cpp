#include "hotel/stay/linked_stays.h"

#include "moc_linked_stays.cpp"

RECORDS(BatchModifyDto)

static BatchModifyDto rowOf(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    BatchModifyDto row;
    copyFields(base, row);
    row.accnt = base.id;
    row.name = stay.masterGuest.name;
    row.rateCode = base.ratecode;
    row.rateCodeCateGory = base.ratecodeCategory;
    row.realReat = base.realRate;
    return row;
}

QList<BatchModifyDto> BatchModifyDto::ofParty(const FMasterDto &stay)
{
    QList<BatchModifyDto> rows{rowOf(stay)};
    for (const auto &sharer : stay.masterLiveList)
        rows[0].name += u'/' + sharer.masterGuest.name;
    for (const auto &other : stay.masterLinkList) {
        const auto &base = other.masterBase;
        if (other.isDayuse() || other.isReservation() ||
            (base.sta != StaySta::IN_HOUSE && base.sta != StaySta::RESERVED))
            continue;
        if (other.isRoomMain()) {
            rows.append(rowOf(other));
            continue;
        }
        for (auto &row : rows)
            if (row.accnt == base.masterId)
                row.name += u'/' + other.masterGuest.name;
    }
    return rows;
}
