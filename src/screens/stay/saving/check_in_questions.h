#pragma once

#include "base/callback.h"
#include "hotel/stay/stay_parts.h"
#include "remote/fault.h"

struct FMasterDto;

// Before guests come into rooms that aren't clean: the user decides, unless the hotel has. The rooms are told as they
// are named.
void confirmDirtyRooms(const QString &rooms, const Callback<> &goOn, const Callback<> &declined = {});
// The hotel is asked first which of them are dirty.
void checkDirtyRooms(const QStringList &rooms, const Callback<> &goOn, const Callback<> &declined,
                     const Callback<Fault> &failed);
// Before guests come in who are due on a later day.
void confirmEarlyArrival(const QDateTime &due, const Callback<> &goOn);
// Before a walk-in whose form was begun on another day, with what the guest has been told.
void confirmChangedQuote(const MasterBase &quoted, const MasterBase &now, const Callback<> &goOn);
// Before a walk-in one of whose guests is expected by today: the reservation would stay open, and its price isn't this
// one. It can be opened instead, after `left`. The same where they came in by it meanwhile.
void confirmWalkInDespiteReservation(const FMasterDto &walkIn, const Callback<> &goOn, const Callback<> &left = {});
// Somebody has come in. The walk-in form that was left for their reservation isn't needed any more.
void discardWalkInForm(const FMasterDto &arrived);
