#pragma once

#include "remote/remote.h"

struct TaobaoInvoice;

namespace TaobaoInvoiceFacade {
inline constexpr auto destination = "taobaoInvoiceFacade";
// Lists the invoices with the hotel and the status of `searchCriteria`. If its status is unset, all invoices of the
// hotel are returned.
inline constexpr Remote<QList<TaobaoInvoice>(TaobaoInvoice searchCriteria)> list{destination, "list"};
inline constexpr Remote<TaobaoInvoice(TaobaoInvoice)> invoice{destination, "invoice"};
} // namespace TaobaoInvoiceFacade
