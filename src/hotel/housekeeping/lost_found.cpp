#include "hotel/housekeeping/lost_found.h"

#include "base/columns.h"

#include "moc_lost_found.cpp"

RECORDS(LostFoundReg, LostFoundRep, LostAndFoundDto)

LostAndFoundDto LostAndFoundDto::of(const LostFoundReg &found)
{
    LostAndFoundDto dto;
    dto.swreg = found;
    return dto;
}

LostAndFoundDto LostAndFoundDto::of(const LostFoundRep &lost)
{
    LostAndFoundDto dto;
    dto.swrep = lost;
    return dto;
}

QVariant lostFoundRecord(const RecordType &type, const QVariant &row)
{
    auto fields = byFieldName(row);
    fields["pickDescript"] = fields.take("picDescript"); // the one column that is spelt so
    return toRecord(type, fields);
}
