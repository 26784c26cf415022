#pragma once

#include "app/records/actions.h"
#include "base/value.h"
#include "remote/fault.h"

// One by one where a call takes a room: two side by side may both find the last one free.
enum class CallOrder { Parallel, Sequential };

// One call for each stay, and what went wrong told once.
void forEachStay(const QStringList &ids,
                 const std::function<void(Num id, const CompletionHandler &, const Callback<Fault> &)> &call,
                 const CompletionHandler &done, CallOrder course = CallOrder::Parallel);
