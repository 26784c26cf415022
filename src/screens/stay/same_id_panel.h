#pragma once

#include "base/reply.h"
#include "base/value.h"

#include <QVariant>

// Tells that other stays carry the identity number of a guest. Each question has its own answer.
namespace MasterIdNoLiving {

// Stays that are reserved or in house, except one. The answer is their list and whether the user goes on with the
// number, unless nobody wants to know any more; without such stays, or where the hotel doesn't ask, that comes at once.
void check(Num exceptStay, const QString &idNo, const std::function<bool()> &isWanted,
           const Reply<bool, QVariantList> &answer);
// Stays that were left unpaid; only shown.
void checkStaByIdNo(const QString &idNo);

} // namespace MasterIdNoLiving
