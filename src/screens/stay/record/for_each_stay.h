#pragma once

#include "app/records/actions.h"
#include "base/value.h"
#include "remote/fault.h"

// One call for each stay, and what went wrong told once. They go one after the other: two would both find the last
// room.
void forEachStay(const QStringList &ids, const std::function<void(Num id, const Done &, const Reply<Fault> &)> &call,
                 const Done &done);
