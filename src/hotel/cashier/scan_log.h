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

// Returns the permission that the user needs to post the transaction in this row; empty if it can't be posted.
QString permissionToPostMissingPhoneTransaction(const QVariant &row);
// Makes the server post a missing payment, refund, hold or release of a hold. `answered` receives an error text. If the
// text is empty, fetch the log again and call postingResultText().
void postMissingPhoneTransaction(const QVariant &row, const Callback<QString> &answered, const Callback<Fault> &failed);
// Returns a message about the result of postMissingPhoneTransaction(). If the log that was fetched after it still
// contains the row, the transaction wasn't posted.
QString postingResultText(const QVariant &row, const QVariantList &logAfterPosting);

} // namespace ScanLog
