#pragma once

#include "local/codes/fields.h"

// Registers record types that aren't listed in RECORDS(), and returns them.
template <IsRecord... T>
QList<const RecordType *> registerTableTypes()
{
    RecordType::registerTypes<T...>();
    return listRecordTypesOfClasses<T...>();
}
