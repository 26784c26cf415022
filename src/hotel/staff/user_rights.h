#pragma once

#include "hotel/staff/user.h"

#include <QVariant>

// Returns a tree of check boxes: the categories, with their rights as children. Each row is a map with "id",
// "descript", "descriptEn" and "mark", which is the state of the check box. `categories` are rows from the server's
// list.
QVariantList buildRightsTree(const QList<UserAuthAllowDto> &rights, const QVariantList &categories);
// Returns the codes of all rights that the user will have after saving. `tree` was created from `rights`, and some of
// its check boxes were changed since. Only these changes are applied to `current`, the latest rights on the server, so
// that a colleague's changes are kept.
QString userRightCodesToSave(const QList<UserAuthAllowDto> &rights, const QVariantList &tree,
                             const QList<UserAuthAllowDto> &current);
