#include "hotel/rate/hour_rates.h"

#include "moc_hour_rates.cpp"

RECORDS(DayUseCheckDto)
