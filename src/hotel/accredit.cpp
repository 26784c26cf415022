/*
 * Applies the RECORDS macro to Accredit and includes its moc code.
 */
#include "hotel/accredit.h"

#include "moc_accredit.cpp"

RECORDS(Accredit)
