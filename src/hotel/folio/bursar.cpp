#include "hotel/folio/bursar.h"

#include "moc_bursar.cpp"

RECORDS(BursarCode, BursarDef, BursarItem)
