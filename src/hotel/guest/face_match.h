#pragma once

#include "base/callback.h"
#include "hotel/guest/face_scan.h"
#include "hotel/stay/stay_query.h"

struct FMasterDto;

namespace FaceMatch {

// Returns a query for reserved stays by name, room, phone number or reservation number.
MasterQueryDto buildStayQuery(const QString &typed);

// savePendingScan() stores a face scan whose data was filled into the form for a walk-in. Once the guest has checked
// in, markMatched() tells the server to which stay the scan belongs.
void savePendingScan(const TaobaoFacescan &scan, const FMasterDto &walkIn);
void markMatched(const FMasterDto &walkIn, Num stay);
// Sends the results of markMatched() again that the server hasn't confirmed.
void retryUnsentMatches(const Callback<> &done);

} // namespace FaceMatch
