#pragma once

#include "remote/remote.h"

struct TaobaoInvoice;

namespace TaobaoInvoiceFacade {
inline constexpr auto destination = "taobaoInvoiceFacade";
// By hotel and status; without a status all.
inline constexpr Remote<QList<TaobaoInvoice>(TaobaoInvoice example)> list{destination, "list"};
inline constexpr Remote<TaobaoInvoice(TaobaoInvoice)> invoice{destination, "invoice"};
} // namespace TaobaoInvoiceFacade
