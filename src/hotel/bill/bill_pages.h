#pragma once

#include "base/reply.h"
#include "device/commands.h"
#include "hotel/bill/bill.h"
#include "hotel/report/report_pages.h"

// The pages of a bill as XML. Damaged ones are a fault like any other.
void findBillPages(const BillView &bill, const ReportPages::Window &pages, const Reply<QString> &answer);

// What is printed in a scene. The hotel names its bills in a list of their own, from which each takes its description.
void listSceneBills(const QString &condition, const Reply<QVariantList> &links);

// The same bill as the devices are told of it.
Document asDocument(const BillView &bill);
