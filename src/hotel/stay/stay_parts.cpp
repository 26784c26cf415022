#include "hotel/stay/stay_parts.h"

#include "moc_stay_parts.cpp"

RECORDS(MasterBase, MasterGuest, MasterSub, MasterDes, MasterStalog)

void MasterBase::takeGuest(const MasterBase &from)
{
    for (const auto &field : RecordType::of<MasterBase>().listed("guest"))
        field.setValue(this, field.value(&from));
}
