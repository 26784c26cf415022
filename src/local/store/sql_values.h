#pragma once

#include "base/record.h"

struct sqlite3_stmt;

// Converts values between records and SQLite. Dates are stored as milliseconds since 1970, unset numbers and null texts
// as NULL.
namespace SqlValues {

QString columnType(const RecordField &field);
void bind(sqlite3_stmt *statement, int parameterIndex, const QVariant &value);
void bind(sqlite3_stmt *statement, int parameterIndex, const RecordField &field, const void *record);
QVariant readColumnOfCurrentRow(sqlite3_stmt *statement, int column);
void readColumnOfCurrentRow(sqlite3_stmt *statement, int column, const RecordField &field, void *record);

} // namespace SqlValues
