#pragma once

#include "base/callback.h"
#include "remote/fault.h"

#include <QDate>

// Payments by phone that the guest has made, but that were never posted to an account. The server lists them in a log.
// The user can have them posted afterwards.
namespace ScanLog {

// Returns an error text if the log can't be queried for this period, for example because it is longer than a week.
// Returns an empty string if it can.
QString periodError(const QDate &from, const QDate &to);

// Return the texts that are shown for the codes in a row; empty for unknown codes.
QString paymentChannelText(const QVariant &row);
QString statusText(const QVariant &row);
QString transactionTypeText(const QVariant &row);
QString accountTypeText(const QVariant &row);

// Returns the permission that the user needs to post the payment or refund in this row; empty if it can't be posted.
QString permissionToPostMissingPhonePayment(const QVariant &row);
// Makes the server post the missing payment or refund. `answered` receives an error text. If the text is empty, fetch
// the log again and call postingResultText().
void postMissingPhonePayment(const QVariant &row, const Callback<QString> &answered, const Callback<Fault> &failed);
// Returns a message about the result of postMissingPhonePayment(). `listed` is the log that was fetched after it: if it
// still contains the row, the payment wasn't posted.
QString postingResultText(const QVariant &row, const QVariantList &listed);

} // namespace ScanLog
