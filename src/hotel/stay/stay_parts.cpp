#include "hotel/stay/stay_parts.h"

#include "moc_stay_parts.cpp"

RECORDS(MasterBase, MasterGuest, MasterSub, MasterDes, MasterStalog)
