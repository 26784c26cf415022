#pragma once

#include "app/records/actions.h"
#include "base/value.h"
#include "remote/fault.h"

// Use Sequential for calls that occupy a room, because two parallel calls may both be promised the last free room.
enum class CallOrder { Parallel, Sequential };

// Sends the call for one stay, and then calls either `done` or `failed`.
using StayCallSender = std::function<void(Num id, const CompletionHandler &done, const Callback<Fault> &failed)>;

// Calls `sendCall` for each stay, and shows all errors in one message. Then calls `done`, even if there were errors.
void callServerForEachStay(const QStringList &ids, const StayCallSender &sendCall, const CompletionHandler &done,
                           CallOrder order = CallOrder::Parallel);
