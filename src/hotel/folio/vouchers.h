#pragma once

#include "base/callback.h"

#include <QVariant>

// Vouchers that transfer the hotel's daily amounts to its accounting program. The rows have the fields of BursarCode,
// BursarDef and BursarItem.
namespace Vouchers {
using RowsCallback = Callback<QVariantList>;

void fetchVoucherKinds(bool onlyInUse, const RowsCallback &found);
void fetchVoucherLineDefinitions(const QString &voucherCode, const RowsCallback &found);
void fetchLedgerAccounts(const RowsCallback &found);
// Finds the amounts that were posted with a voucher between two days, inclusive. Each row contains the code and the
// number of the voucher.
void fetchVoucherEntries(const QVariant &voucher, const QDateTime &from, const QDateTime &to,
                         const RowsCallback &found);

// Returns the entries as tab-separated text, which accounting programs can import. The first line contains the names of
// the columns.
QString toTabSeparatedText(const QVariantList &entries);
} // namespace Vouchers
