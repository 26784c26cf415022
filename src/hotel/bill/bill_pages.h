#pragma once

#include "base/callback.h"
#include "device/commands.h"
#include "hotel/bill/bill.h"
#include "hotel/report/report_pages.h"

// The pages of a bill as XML. Damaged ones are a fault like any other.
void fetchBillPages(const BillView &bill, const ReportPages::PageRange &pages, const Callback<QString> &answer);

// What is printed in a scene. The hotel names its bills in a list of their own, from which each takes its description.
void fetchSceneBills(const QString &condition, const Callback<QVariantList> &links);

// The same bill as the devices are told of it.
ReportDocument toReportDocument(const BillView &bill);
