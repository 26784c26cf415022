#pragma once

#include "hotel/bill.h"
#include "remote/remote.h"

namespace BillFacadeService {
inline constexpr auto destination = "billFacadeService";
inline constexpr Remote<void(BillPrintLog)> saveBillPrintLog{destination, "saveBillPrintLog"};
} // namespace BillFacadeService
