#pragma once

#include "app/records/actions.h"
#include "base/value.h"
#include "remote/fault.h"

// Two that go side by side may both find the last room.
enum class Course { SideBySide, OneByOne };

// One call for each stay, and what went wrong told once.
void forEachStay(const QStringList &ids, const std::function<void(Num id, const Done &, const Reply<Fault> &)> &call,
                 const Done &done, Course course = Course::SideBySide);
