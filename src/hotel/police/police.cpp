#include "hotel/police/police.h"

#include "moc_police.cpp"

RECORDS(PoliceDto, PoliceGuestLog, PolicePicDto)
