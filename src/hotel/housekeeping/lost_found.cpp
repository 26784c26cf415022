#include "hotel/housekeeping/lost_found.h"

#include "moc_lost_found.cpp"

RECORDS(LostFoundReg, LostFoundRep, LostAndFoundDto)

LostAndFoundDto LostAndFoundDto::fromRecord(const LostFoundReg &found)
{
    LostAndFoundDto dto;
    dto.swreg = found;
    return dto;
}

LostAndFoundDto LostAndFoundDto::fromRecord(const LostFoundRep &lost)
{
    LostAndFoundDto dto;
    dto.swrep = lost;
    return dto;
}

LostFoundReg LostFoundReg::fromListRow(const QVariant &row)
{
    auto foundItem = toRecord<LostFoundReg>(row);
    foundItem.pickDescript = value(row, "picDescript").toString(); // spelled without "k" in the list
    return foundItem;
}
