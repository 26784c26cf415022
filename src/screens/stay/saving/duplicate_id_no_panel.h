#pragma once

#include "base/callback.h"

#include <QVariant>

struct MasterBase;

// Finds other stays with the same ID number.
namespace MasterIdNoLiving {

// Finds reserved and current stays with this ID number, except for `ownStay` and its reservation. Returns an empty list
// if the hotel has disabled the check.
void fetchStaysAndReservationsByIdNo(const MasterBase &ownStay, const QString &idNo,
                                     const Callback<QVariantList> &found);
// Asks whether to continue if other stays have this number.
void confirmDuplicateIdNo(const MasterBase &ownStay, const QString &idNo, const Callback<bool> &answer);
// Shows a notice about the stays, with a button that lists them. `consequence` is an optional second line of the text.
void showDuplicateIdNoNotice(const char *title, const QString &idNo, const QVariantList &stays,
                             const QString &consequence = {});
// Call when the user has corrected the number, or the guest with this number was checked in.
void removeDuplicateIdNoNotice(const QString &idNo);
// Looks up whether a guest with this number is in the house. The answer is false if the lookup fails.
void fetchIsGuestInHouse(const QString &idNo, const Callback<bool> &answer);
// Shows a notice if a guest with this number has left an earlier stay without paying.
void checkStaByIdNo(const QString &idNo);

} // namespace MasterIdNoLiving
