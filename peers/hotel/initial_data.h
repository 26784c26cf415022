#pragma once

#include "practice_hotel.h"

// What every user of a new hotel types.
inline const auto defaultPassword = "mivo";

// Sets a hotel aside that another version of the program made; it would lack tables.
QString setAsideOutdatedFile(const QString &file);

// Prepares the tables, and gives a new hotel its rooms, codes, users and guests. The business day is the day it is
// made.
void prepareDatabase(PracticeHotel &hotel, int extraCodes);

// Arrivals, departures and all other days move with the business day. Birthdays stay.
void shiftDates(HotelDatabase &store, int days);
