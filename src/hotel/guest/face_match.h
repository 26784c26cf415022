#pragma once

#include "base/callback.h"
#include "hotel/guest/face_scan.h"
#include "hotel/stay/stay_query.h"

struct FMasterDto;

namespace FaceMatch {

// Returns a query for reserved stays by name, room, phone number or reservation number.
MasterQueryDto buildReservedStayQueryFromText(const QString &searchText);

// Saves a face scan on the workstation until the guest has checked in. `walkIn` is the new stay that contains the
// scanned data.
void saveFaceScanUntilCheckIn(const TaobaoFacescan &scan, const FMasterDto &walkIn);

// Tells the server after a check-in to which stay the saved face scan belongs.
void linkFaceScanToStay(const FMasterDto &walkIn, Num stayId);
// Tells the server again to which stays the face scans belong, if it hasn't confirmed this yet.
void retryLinkingFaceScansToStays(const Callback<> &done);

} // namespace FaceMatch
