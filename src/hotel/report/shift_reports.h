#pragma once

#include "base/callback.h"

#include <QVariant>

// The reports that the front desk prints at the end of each shift, and hands over to the colleagues of the next one.
namespace ShiftReports {

void fetchShiftReportList(const Callback<QVariantList> &reports);
// Sorts the reports by their subject: first those about the business day, then receivable accounts, rooms and cards.
QVariantList sortReportsByCategory(const QVariantList &rows);

} // namespace ShiftReports
