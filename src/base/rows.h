#pragma once

#include "base/record.h"

// A value as a user writes it: an id reads 100000 and never 1e+05.
inline QString plainText(const QVariant &value)
{
    return value.typeId() == QMetaType::Double ? Num(value.toDouble()).toString() : value.toString();
}

// Records and rows without a type, as lists show them.
template <IsRecord T>
QVariantList asRows(const QList<T> &records)
{
    QVariantList rows;
    rows.reserve(records.size());
    for (const auto &record : records)
        rows.append(QVariant::fromValue(record));
    return rows;
}

template <IsRecord T>
QList<T> asRecords(const QVariantList &rows)
{
    QList<T> records;
    records.reserve(rows.size());
    for (const auto &row : rows)
        records.append(toRecord<T>(row));
    return records;
}
