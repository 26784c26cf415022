#pragma once

#include "base/callback.h"

#include <QDateTime>

// The business day doesn't end at midnight, but when a user closes it. Then all workstations switch to the next
// business day.
namespace BusinessDay {
// Fetches the business date from the server, because another workstation may have closed the day. Calls `then` in any
// case, even if the request fails.
void fetchBusinessDate(const Callback<> &then = {});
// Makes `day` the current business day, and notifies the screens if it has changed.
void setBusinessDate(const QDateTime &day);
// Whether it is still before noon of `day`. A business day can begin during the night, as soon as the previous one is
// closed. The guests who are expected on that day can't be late yet, so they must not be marked as no-shows.
bool isNowBeforeNoonOf(const QDateTime &day);
} // namespace BusinessDay
