#pragma once

#include "local/codes/fields.h"

// The types of tables that are made known by their list alone.
template <IsRecord... T>
QList<const RecordType *> tableTypes()
{
    RecordType::know<T...>();
    return recordTypes<T...>();
}
