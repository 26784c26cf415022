#pragma once

#include "base/record.h"

// Registers record types that aren't listed in RECORDS(), and returns them.
template <IsRecord... T>
QList<const RecordType *> registerTableTypes()
{
    RecordType::registerTypes<T...>();
    return {&RecordType::of<T>()...};
}
