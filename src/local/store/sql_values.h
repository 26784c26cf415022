#pragma once

#include "base/record.h"

struct sqlite3_stmt;

// How values stand in the columns of a table: dates as milliseconds, unset numbers and missing texts as null.
namespace SqlValues {

QString columnType(const RecordField &field); // of its column
void bind(sqlite3_stmt *statement, int place, const QVariant &value);
void bind(sqlite3_stmt *statement, int place, const RecordField &field, const void *record);
QVariant read(sqlite3_stmt *statement, int column);
void read(sqlite3_stmt *statement, int column, const RecordField &field, void *record);

} // namespace SqlValues
