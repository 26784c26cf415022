#pragma once

#include "base/callback.h"

#include <QVariant>

// The reports that are printed at the end of a shift for the next one, with the number of copies.
namespace ShiftReports {

void fetchShiftReportList(const Callback<QVariantList> &reports);
// Sorts the reports by their subject: first those about the business day, then receivable accounts, rooms and cards.
QVariantList sortReportsByCategory(const QVariantList &rows);

} // namespace ShiftReports
