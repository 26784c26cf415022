/*
 * Compiles the moc code of hotel.h and hands its four records to RECORDS.
 */
#include "hotel/system/hotel.h"

#include "moc_hotel.cpp"

RECORDS(Hotel, HotelGroup, App, WorkStation)
