#pragma once

#include "practice_hotel.h"

// The initial password of every user.
inline const auto defaultPassword = "mivo";

// Renames a database that another version of the program created, because its tables may differ. Returns the file name.
QString setAsideOutdatedFile(const QString &file);

// Creates or updates the tables. A new hotel gets its rooms, codes, users and guests, with today as its business date.
void prepareDatabase(PracticeHotel &hotel, int extraCodes);

// Shifts all dates by a number of days, except birthdays.
void shiftDates(HotelDatabase &store, int days);
