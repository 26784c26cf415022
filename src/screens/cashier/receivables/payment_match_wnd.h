#pragma once

#include "hotel/receivable/shown_receivable.h"
#include "ui/panels/completion_handler.h"

// Lets the user choose which payments cover which charges. The selected entries of the account are proposed.
void openPaymentMatchWindow(const ShownReceivable &account, const CompletionHandler &done);
// Lists earlier payment matches, latest first. A match assigns payments to the charges that they cover, and can be
// reversed here.
void showEarlierPaymentMatches(const QString &account, const Callback<> &changed);
