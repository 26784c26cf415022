#pragma once

#include "base/callback.h"
#include "device/commands.h"
#include "hotel/bill/bill.h"
#include "hotel/report/report_document.h"

// Fetches pages of a bill as XML. If the reply can't be decompressed, the user gets an error message, as for any failed
// request.
void fetchBillPages(const BillView &bill, const ReportDocument::PageRange &pages, const Callback<QString> &answer);

// Fetches the kinds of bills that can be printed in a part of the program. `condition` is an SQL condition that selects
// this part, such as "a.scene_code = 'RECEPT'" for the check-in.
void fetchPrintableBillKinds(const QString &condition, const Callback<QVariantList> &found);

// Returns the name of the bill with its room and guest, such as "Registration form 807 Zhou Min".
QString billNameWithGuest(const QString &billName, const QVariantMap &parameters);

// Converts the bill to a print job for the device gateway.
BillOrReportRequest createBillRequestForGateway(const BillView &bill);
