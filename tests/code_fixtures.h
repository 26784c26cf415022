#pragma once

#include "local/codes/code_table_cache.h"

// Helpers that fill the workstation's code tables and hotel options without a server.

template <class T>
double insertCodeRow(const QVariantMap &fields)
{
    static int lastId = 900000; // higher than the ids of the practice hotel
    const HotelIds currentHotel;
    QVariantMap values{{"id", ++lastId},
                       {"hotelGroupId", currentHotel.group.toDouble()},
                       {"hotelId", currentHotel.hotel.toDouble()},
                       {"isHalt", "F"},
                       {"listOrder", lastId}};
    values.insert(fields);
    auto row = toRecord<T>(values);
    Database::getInstance().save(row);
    CodeTableCache::invalidate();
    return row.id.toDouble();
}

// Replaces the option's previous value.
inline void setHotelOption(const QString &catalog, const QString &item, const QString &value)
{
    for (const auto &previous :
         Database::getInstance().select<SysOption>("WHERE catalog = ? AND item = ?", {catalog, item}))
        Database::getInstance().remove(previous);
    insertCodeRow<SysOption>({{"catalog", catalog}, {"item", item}, {"setValue", value}});
}

inline void clearCodeTables()
{
    for (const auto *type : codeTableTypes())
        Database::getInstance().drop(*type);
    CodeTableCache::invalidate();
}
