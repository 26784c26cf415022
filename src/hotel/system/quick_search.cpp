/*
 * Compiles the moc code of the quick search records and hands them to RECORDS.
 */
#include "hotel/system/quick_search.h"

#include "moc_quick_search.cpp"

RECORDS(SearchBar, SmartDto)
