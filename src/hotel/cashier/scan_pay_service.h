#pragma once

#include "remote/remote.h"

namespace ScanPayFacadeService {
inline constexpr auto destination = "scanPayFacadeService";
inline constexpr Remote<bool(HotelIds)> isConfigured{destination, "isConfigured"};
// Payments "NOT_IN_PMS" and refunds "REFUND_NOT_IN_PMS", which went through but are in no folio; the account may be
// null, its type is "FO" or "AR". The end is the day after the last.
inline constexpr Remote<QVariantList(HotelIds, QDateTime from, QDateTime to, QString channel, QString status,
                                     TextOrNull accnt, QString accntType)>
    listScanPayLogDto{destination, "listScanPayLogDto"};
} // namespace ScanPayFacadeService
