#pragma once

#include "base/callback.h"

#include <QVariant>

namespace UserManager {
// Whether the user has all of these comma-separated rights.
bool hasRights(const QString &keys);
// The same. If a right is missing, also shows a message.
bool checkAuthAndAlert(const QString &keys);
} // namespace UserManager

namespace MessageUtil {
// Tells the user that they lack a permission, and which ones the operation needs.
void showWithoutPermissionDialog(const QString &keys);
} // namespace MessageUtil

namespace CheckUserAuth {

// The stays or cards that an operation changes. The server logs them if a supervisor allows the operation.
struct AffectedRecords
{
    QVariant accounts{};
    QVariant guestNames{};
};

// Calls `granted` if the user has the right or a supervisor grants it once, otherwise `refused`. One of them is always
// called. `alert`: whether to show a message if a supervisor can't grant the right.
void check(const QString &key, const AffectedRecords &affected, Callback<> granted, Callback<> refused = {},
           bool alert = true);

} // namespace CheckUserAuth
