#pragma once

#include "base/callback.h"
#include "remote/fault.h"

#include <QDate>

// Payments from phones that went through at their channel but are in no folio, as rows of the hotel's log.
namespace ScanLog {

// Why nothing can be asked for these days; empty when it can.
QString periodError(const QDate &from, const QDate &to);

// Texts for the row's codes; an unknown one has none.
QString channel(const QVariant &row);
QString status(const QVariant &row);
QString kind(const QVariant &row);
QString account(const QVariant &row);

// The right that mending such a row takes; none where there is nothing to mend.
QString requiredPermission(const QVariant &row);
// Has the hotel post it. Answers what went wrong, or nothing where the log tells.
void repair(const QVariant &row, const Callback<QString> &answered, const Callback<Fault> &failed);
// How it went, by the rows that are listed since: what is still there isn't posted.
QString repairResultText(const QVariant &row, const QVariantList &listed);

} // namespace ScanLog
