#pragma once

#include "base/callback.h"
#include "base/value.h"

#include <QVariant>

struct MasterBase;

// Tells that other stays carry the identity number of a guest.
namespace MasterIdNoLiving {

// Stays that are reserved or in house, except the guest's own and its reservation; none where the hotel doesn't ask.
void fetchStays(const MasterBase &own, const QString &idNo, const Callback<QVariantList> &found);
// Whether the user goes on with the number although there are some.
void confirmDuplicateIdNo(const MasterBase &own, const QString &idNo, const Callback<bool> &answer);
// Says so in passing, with what follows from it, and lists them for who wants to know.
void showNotice(const char *title, const QString &idNo, const QVariantList &stays, const QString &consequence = {});
// The number was corrected, or its guest is in.
void removeNotice(const QString &idNo);
// Whether somebody in the house has it, as far as that can be looked up.
void fetchIsInHouse(const QString &idNo, const Callback<bool> &answer);
// Stays that were left unpaid.
void checkStaByIdNo(const QString &idNo);

} // namespace MasterIdNoLiving
