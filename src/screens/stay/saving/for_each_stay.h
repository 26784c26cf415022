#pragma once

#include "app/records/actions.h"
#include "base/value.h"
#include "remote/fault.h"

// Use Sequential for calls that occupy a room, because two parallel calls may both be promised the last free room.
enum class CallOrder { Parallel, Sequential };

// Runs `call` for each stay, and shows all errors in one message.
void callServerForEachStay(const QStringList &ids,
                           const std::function<void(Num id, const CompletionHandler &, const Callback<Fault> &)> &call,
                           const CompletionHandler &done, CallOrder order = CallOrder::Parallel);
