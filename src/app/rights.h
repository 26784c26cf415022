#pragma once

#include "base/callback.h"

#include <QVariant>

namespace UserManager {
// Whether the user has all of these comma-separated rights, such as "act!audit,resrv!fit!add".
bool hasRights(const QString &rightCodes);
// The same. If a right is missing, also shows a message.
bool checkAuthAndAlert(const QString &rightCodes);
} // namespace UserManager

namespace MessageUtil {
// Tells the user that they lack a permission, and which ones the operation needs.
void showWithoutPermissionDialog(const QString &rightCodes);
} // namespace MessageUtil

namespace CheckUserAuth {

// The stays or cards that an operation changes. The server logs them if a supervisor allows the operation.
struct AffectedRecords
{
    QVariant accounts{}; // like the names, a text or a list of texts
    QVariant guestNames{};
};

// Calls `granted` if the user has the right or a supervisor grants it once, otherwise `refused`. One of them is always
// called. `alertIfNotGrantable`: whether to show a message if no supervisor can grant the right.
void check(const QString &rightCode, const AffectedRecords &affected, Callback<> granted, Callback<> refused = {},
           bool alertIfNotGrantable = true);

} // namespace CheckUserAuth
