#pragma once

#include <QVariant>

// Converts a database column such as "bill_no" to the field name "billNo".
QString columnToFieldName(const QString &column);
// Prepares a row for conversion to a record: toRecord<LostFoundReg>(withFieldNames(row))
QVariantMap withFieldNames(const QVariant &row);
