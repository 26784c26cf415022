#pragma once

#include "base/reply.h"
#include "hotel/stay/stay_parts.h"
#include "remote/fault.h"

struct FMasterDto;

// Before guests come into rooms that aren't clean: the user decides, unless the hotel has. The rooms are told as they
// are named.
void confirmDirtyRooms(const QString &rooms, const Reply<> &goOn, const Reply<> &declined = {});
// The hotel is asked first which of them are dirty.
void askDirtyRooms(const QStringList &rooms, const Reply<> &goOn, const Reply<> &declined, const Reply<Fault> &failed);
// Before guests come in who are due on a later day.
void confirmEarly(const QDateTime &due, const Reply<> &goOn);
// Before a walk-in whose form was begun on another day, with what the guest has been told.
void confirmNextDay(const MasterBase &quoted, const MasterBase &now, const Reply<> &goOn);
// Before a walk-in one of whose guests is expected by today: the reservation would stay open, and its price isn't this
// one. It can be opened instead, after `left`. The same where they came in by it meanwhile.
void confirmWalkIn(const FMasterDto &walkIn, const Reply<> &goOn, const Reply<> &left = {});
// Somebody has come in. The walk-in form that was left for their reservation isn't needed any more.
void giveUpWalkIn(const FMasterDto &arrived);
