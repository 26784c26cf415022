#include "hotel/folio/accredit.h"

#include "moc_accredit.cpp"

RECORDS(Accredit)
