#pragma once

#include "hotel/receivable/receivable_view.h"
#include "ui/panels/completion_handler.h"

// Which payment covers which guest.
void writeOffEntries(const ReceivableView &account, const CompletionHandler &done);
// What covered what, latest first. It can be taken back.
void showWriteOffs(const QString &account, const Callback<> &changed);
