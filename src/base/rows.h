#pragma once

#include "base/record.h"

// Converts a value to text. Ids are stored as double, and QVariant would convert the id 100000 to "1e+05".
inline QString valueToText(const QVariant &value)
{
    return value.typeId() == QMetaType::Double ? Num(value.toDouble()).toString() : value.toString();
}

template <IsRecord T>
QVariantList toVariantRows(const QList<T> &records)
{
    QVariantList rows;
    rows.reserve(records.size());
    for (const auto &record : records)
        rows.append(QVariant::fromValue(record));
    return rows;
}

// Returns the rows as maps, in which "id" has the value of `field`, because grids identify their rows by "id".
inline QVariantList copyFieldToIdOfRows(QVariantList rows, const char *field)
{
    for (auto &row : rows) {
        auto map = toMap(row);
        map["id"] = value(row, field);
        row = map;
    }
    return rows;
}

template <class List, class Test>
QVariantList filterRows(const List &list, Test test)
{
    QVariantList rows;
    for (const auto &row : list)
        if (test(row))
            rows.append(QVariant::fromValue(row));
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
