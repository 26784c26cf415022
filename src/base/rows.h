#pragma once

#include "base/record.h"

// A value as a user writes it: an id reads 100000 and never 1e+05.
inline QString valueToText(const QVariant &value)
{
    return value.typeId() == QMetaType::Double ? Num(value.toDouble()).toString() : value.toString();
}

// Records and rows without a type, as lists show them.
template <IsRecord T>
QVariantList toVariantRows(const QList<T> &records)
{
    QVariantList rows;
    rows.reserve(records.size());
    for (const auto &record : records)
        rows.append(QVariant::fromValue(record));
    return rows;
}

// The same rows by an id that stands elsewhere in them.
inline QVariantList withId(QVariantList rows, const char *field)
{
    for (auto &row : rows) {
        auto named = toMap(row);
        named["id"] = value(row, field);
        row = named;
    }
    return rows;
}

// Those of a list for which the test holds.
template <class List, class Test>
QVariantList filterRows(const List &list, Test test)
{
    QVariantList rows;
    for (const auto &one : list)
        if (test(one))
            rows.append(QVariant::fromValue(one));
    return rows;
}

template <IsRecord T>
QList<T> toRecords(const QVariantList &rows)
{
    QList<T> records;
    records.reserve(rows.size());
    for (const auto &row : rows)
        records.append(toRecord<T>(row));
    return records;
}
