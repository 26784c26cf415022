#pragma once

#include "base/callback.h"

#include <QVariant>

namespace UserManager {
// Whether the user holds all of these comma-separated rights; tells which are missing otherwise.
bool checkAuthAndAlert(const QString &keys);
} // namespace UserManager

namespace MessageUtil {
void showWithoutPermissionDialog(const QString &keys);
}

namespace CheckUserAuth {

// The stays or cards that the operation is about; they are recorded with a supervisor's grant.
struct AffectedRecords
{
    QVariant accounts{};
    QVariant guestNames{};
};

// Runs `granted` when the user holds the right or a supervisor grants it for this once, `refused` otherwise: always
// exactly one of them.
void check(const QString &key, const AffectedRecords &concerning, Callback<> granted, Callback<> refused = {},
           bool alert = true);

} // namespace CheckUserAuth
