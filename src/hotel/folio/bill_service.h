#pragma once

#include "hotel/folio/bill.h"
#include "remote/remote.h"

namespace BillFacadeService {
inline constexpr auto destination = "billFacadeService";
inline constexpr Remote<void(BillPrintLog)> saveBillPrintLog{destination, "saveBillPrintLog"};
} // namespace BillFacadeService
