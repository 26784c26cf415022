#pragma once

#include "base/callback.h"
#include "hotel/guest/face_scan.h"
#include "hotel/stay/stay_query.h"

struct FMasterDto;

// Whom a scanned face belongs to.
namespace FaceMatch {

// Reserved stays that go with a name, a room, a telephone or a number.
MasterQueryDto buildStayQuery(const QString &typed);

// A walk-in begins with what was scanned. The scan counts as matched once the guest has come.
void savePendingScan(const TaobaoFacescan &scan, const FMasterDto &walkIn);
void markMatched(const FMasterDto &walkIn, Num stay);
// Tells the hotel once more of those that it didn't hear of.
void retryUnsentMatches(const Callback<> &done);

} // namespace FaceMatch
