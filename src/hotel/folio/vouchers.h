#pragma once

#include "base/callback.h"

#include <QVariant>

// What the hotel hands to its accounts, as it stands in the books: rows with the fields of BursarCode, BursarDef and
// BursarItem, and the entries of the days.
namespace Vouchers {
using RowsCallback = Callback<QVariantList>;

void findCodes(bool onlyInUse, const RowsCallback &found);
void findLines(const QString &code, const RowsCallback &found);
void findItems(const RowsCallback &found);
// Of whole days. An entry keeps the voucher that it belongs to.
void findEntries(const QVariant &voucher, const QDateTime &from, const QDateTime &to, const RowsCallback &found);

// The entries as a table that any accounting program reads: a line each, tabs between the columns, names in the first.
QString toTabSeparatedText(const QVariantList &entries);
} // namespace Vouchers
