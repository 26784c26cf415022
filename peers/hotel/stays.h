#pragma once

#include "practice_hotel.h"

#include "hotel/stay/stay.h"

// Returns a stay with the guests who share its room and, if `links` is true, the linked rooms. A reservation includes
// its blocks and the rooms taken from them.
std::optional<FMasterDto> stayOf(HotelDatabase &store, double id, bool links = true);
// Saves a stay, then the stays of the guests who share its room. Returns the id.
double saveStay(Call &call, FMasterDto stay, Num main = {});
// Returns the stay of the room's main guest, from the first arrival to the last departure of all guests in the room.
MasterBase mainStayOf(Call &call, double id);
// Makes a guest who is in the room its main guest, or one who is expected if the room is empty. The prices of the
// nights and the fixed charges move to the new main guest.
void chooseMainGuest(Call &call, double id);
// Sets the price of each night of a room or block that has none: the price of the rate code, or the agreed one. The
// other nights keep theirs until the rate code or the price of the stay changes.
void setNightPrices(Call &call, double stayOrBlock, const QList<RsvRate> &agreed = {});
// Adjusts the dates of a reservation, given by its own id or that of one of its stays, to the guests who have arrived
// or are still expected.
void updateReservationDates(Call &call, double id);
// Updates the price that stays and blocks display, which is that of their next night.
void updateDisplayedPrices(HotelDatabase &store);
// Returns the texts of the stay's summaries: messages, wake-up calls, rentals and fixed charges.
QVariantMap staySummary(HotelDatabase &store, double stay);
// Rejects the stay if its room can't be sold on one of the nights. Nights that were already sold in `before` are
// exempt.
void requireSellableNights(Call &call, double id, const MasterBase &before = {});
// Does nothing if the reservation has other rooms.
void copyGuestToReservation(Call &call, double room);
// Checks in a reserved stay that has a room. With a main guest, the others in the room who are due by then are checked
// in, too.
void checkInReserved(Call &call, double id);
// Reopens a stay that was checked out by mistake. Rejected if another guest has the room now.
void undoCheckOut(Call &call, double id);
// Marks a stay that was expected by today and hasn't arrived as a no-show. Its reservation stays open for the guests
// who have arrived or come later.
void markNoShow(Call &call, double id);
// Records the commissions of travel agents for the nights that are about to be charged. `charges` is an SQL condition
// that selects them.
void recordCommissions(HotelDatabase &store, const QString &charges);
// Marks the police records that a check-in names in its `valueMap` as done.
void markPoliceRecordsDone(Call &call, const QVariantMap &valueMap);
