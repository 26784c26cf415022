/*
 * Compiles the moc code of system.h and hands its three records to RECORDS.
 */
#include "hotel/system/system.h"

#include "moc_system.cpp"

RECORDS(SearchBar, SmartDto, ProgressBar)
