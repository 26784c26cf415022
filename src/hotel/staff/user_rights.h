#pragma once

#include "hotel/staff/user.h"

#include <QVariant>

// What a user may do, as a tree to be ticked: categories with their rights below them. A row is a map with "id",
// "descript", "descriptEn" and the box "mark"; the categories come as the hotel lists them.
QVariantList buildRightsTree(const QList<UserAuthAllowDto> &rights, const QVariantList &categories);
// The codes of the rights that the user has from now on, as the hotel keeps them: what was ticked or unticked in the
// tree changes, and the rest stays as the user has it by now.
QString updatedRightCodes(const QList<UserAuthAllowDto> &rights, const QVariantList &tree,
                          const QList<UserAuthAllowDto> &now);
