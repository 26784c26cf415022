#pragma once

#include "practice_hotel.h"

// The initial password of every user.
inline const auto defaultPassword = "mivo";

// Renames the database if another version of the program has created it, because its tables may differ. Always returns
// `file`, so that PracticeHotel can call this function while it initializes its database.
QString renameOutdatedDatabase(const QString &file);

// Creates or updates the tables. A new hotel gets its rooms, codes, users and guests, with today as its business date.
void createOrUpdateDatabase(PracticeHotel &hotel, int additionalCodeCount);

// Shifts all dates by a number of days, except birthdays.
void shiftDates(HotelDatabase &database, int days);
