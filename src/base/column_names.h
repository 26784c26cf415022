#pragma once

#include <QVariant>

// Converts a database column such as "bill_no" to the field name "billNo".
QString columnToFieldName(const QString &column);
// Returns a row of a database query with field names instead of column names, so that toRecord() can convert it.
QVariantMap convertRowKeysToFieldNames(const QVariant &row);
