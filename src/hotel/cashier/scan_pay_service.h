#pragma once

#include "remote/remote.h"

namespace ScanPayFacadeService {
inline constexpr auto destination = "scanPayFacadeService";
inline constexpr Remote<bool(HotelIds)> isConfigured{destination, "isConfigured"};
// Lists payments ("NOT_IN_PMS") and refunds ("REFUND_NOT_IN_PMS") that have succeeded, but weren't posted to an
// account. `to` is the day after the last day of the period. `accntType` is "FO" for guests and "AR" for companies that
// pay later. If `accnt` is null, all accounts are searched.
inline constexpr Remote<QVariantList(HotelIds, QDateTime from, QDateTime to, QString channel, QString status,
                                     TextOrNull accnt, QString accntType)>
    listScanPayLogDto{destination, "listScanPayLogDto"};
} // namespace ScanPayFacadeService
