#pragma once

#include "hotel/receivable/receivable_view.h"
#include "ui/panels/done.h"

// Which payment covers which guest.
void writeOffEntries(const ReceivableView &account, const Done &done);
// What covered what, latest first. It can be taken back.
void showWriteOffs(const QString &account, const Reply<> &changed);
