#pragma once

#include "hotel/receivable/shown_receivable.h"
#include "ui/panels/completion_handler.h"

// Lets the user choose which payments cover which charges.
void openWriteOffWindow(const ShownReceivable &account, const CompletionHandler &done);
// Lists earlier write-offs, latest first. A write-off assigns payments to the charges that they cover, and can be
// reversed here.
void showWriteOffHistory(const QString &account, const Callback<> &changed);
