#pragma once

#include "screens/stay/actions/stay_records_tile.h"

// Lists the files that are attached to a stay or reservation. The number of files is also stored in the stay's
// `extraFlag`.
StayRecordListDefinition attachmentListDefinition();
