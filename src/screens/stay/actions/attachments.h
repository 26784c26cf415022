#pragma once

#include "screens/stay/actions/stay_records_tile.h"

// The files that are kept with a stay or reservation, whose marks tell how many there are.
StayRecords attachments();
