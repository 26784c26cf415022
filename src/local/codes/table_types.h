#pragma once

#include "local/codes/fields.h"

// The types of tables that are made known by their list alone.
template <IsRecord... T>
QList<const RecordType *> registerTableTypes()
{
    RecordType::registerTypes<T...>();
    return recordTypes<T...>();
}
