#pragma once

#include "base/reply.h"
#include "hotel/guest/face_scan.h"
#include "hotel/stay/stay_query.h"

// Whom a scanned face belongs to.
namespace FaceMatch {

// Reserved stays that go with a name, a room, a telephone or a number.
MasterQueryDto query(const QString &typed);

// A walk-in begins with what was scanned. The scan counts as matched once the guest has come, which match() looks for.
void begun(const TaobaoFacescan &scan);
void match(const Reply<> &done);

} // namespace FaceMatch
