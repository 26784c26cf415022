#pragma once

#include "base/reply.h"

#include <QVariant>

// What the hotel hands to its accounts, as it stands in the books: rows with the fields of BursarCode, BursarDef and
// BursarItem, and the entries of the days.
namespace Vouchers {
using Found = Reply<QVariantList>;

void findCodes(bool onlyInUse, const Found &found);
void findLines(const QString &code, const Found &found);
void findItems(const Found &found);
// Of whole days. An entry keeps the voucher that it belongs to.
void findEntries(const QVariant &voucher, const QDateTime &from, const QDateTime &to, const Found &found);

// The entries as a table that any accounting program reads: a line each, tabs between the columns, names in the first.
QString asText(const QVariantList &entries);
} // namespace Vouchers
