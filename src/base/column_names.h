#pragma once

#include <QVariant>

// Some lists name their columns as the hotel's books do, "bill_no", where records say "billNo".
QString columnToFieldName(const QString &column);
// A row of such a list, as a record reads it: toRecord<LostFoundReg>(byFieldName(row))
QVariantMap withFieldNames(const QVariant &row);
