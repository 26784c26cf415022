#pragma once

#include "base/reply.h"
#include "base/value.h"

#include <QVariant>

struct MasterBase;

// Tells that other stays carry the identity number of a guest.
namespace MasterIdNoLiving {

// Stays that are reserved or in house, except the guest's own and its reservation; none where the hotel doesn't ask.
void find(const MasterBase &own, const QString &idNo, const Reply<QVariantList> &found);
// Whether the user goes on with the number although there are some.
void check(const MasterBase &own, const QString &idNo, const Reply<bool> &answer);
// Says so in passing, with what follows from it, and lists them for who wants to know.
void tell(const char *title, const QString &idNo, const QVariantList &stays, const QString &consequence = {});
// The number was corrected, or its guest is in.
void takeBack(const QString &idNo);
// Whether somebody in the house has it, as far as that can be looked up.
void lookInHouse(const QString &idNo, const Reply<bool> &answer);
// Stays that were left unpaid.
void checkStaByIdNo(const QString &idNo);

} // namespace MasterIdNoLiving
