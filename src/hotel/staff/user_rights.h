#pragma once

#include "hotel/staff/user.h"

#include <QVariant>

// What a user may do, as a tree to be ticked: categories with their rights below them. A row is a map with "id",
// "descript", "descriptEn" and the box "mark"; the categories come as the hotel lists them.
QVariantList rightsTree(const QList<UserAuthAllowDto> &rights, const QVariantList &categories);
// The codes of the ticked rights, as the hotel keeps them for one user. What no category shows stays as it was.
QString rightString(const QList<UserAuthAllowDto> &rights, const QVariantList &tree);
