#include "hotel/stay/stay_parts.h"

#include "moc_stay_parts.cpp"

RECORDS(MasterBase, MasterGuest, MasterSub, MasterDes, MasterStalog)

void MasterBase::copyGuestFieldsFrom(const MasterBase &from)
{
    for (const auto &field : RecordType::of<MasterBase>().fieldsInQtClassInfo("guest"))
        field.setValue(this, field.value(&from));
}
