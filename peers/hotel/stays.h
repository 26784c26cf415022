#pragma once

#include "practice_hotel.h"

#include "hotel/stay/stay.h"

// A stay with those who share the room and, for the one that was asked for, the linked rooms. A reservation has its
// blocks and the rooms that were made from them.
std::optional<FMasterDto> stayOf(HotelDatabase &store, double id, bool links = true);
// Writes a stay and then its sharers, who are where it is.
double saveStay(Call &call, FMasterDto stay, Num main = {});
// The main guest of somebody's room, with the days on which anybody has it.
MasterBase mainStayOf(Call &call, double id);
// Makes somebody the main guest who is in the room, or who is expected there while nobody is. The prices of the nights
// and what is charged for each are theirs then.
void chooseMainGuest(Call &call, double id);
// Gives each night of a room or block that has none its price: as the rate code says, or as agreed. The others keep
// theirs until somebody changes the rate code or the price.
void setNightPrices(Call &call, double stayOrBlock, const QList<RsvRate> &agreed = {});
// The reservation of a stay, or this one, is for the days of those who have come or are still expected.
void updateReservationDates(Call &call, double id);
// Stays and blocks show what their next night costs.
void updateDisplayedPrices(HotelDatabase &store);
// What the summaries say: messages, wake-up calls, rentals and fixed charges.
QVariantMap staySummary(HotelDatabase &store, double stay);
// Refuses the nights of somebody's room that the hotel doesn't sell, but for those that were sold before as they are.
void requireSellableNights(Call &call, double id, const MasterBase &before = {});
// Who is named in a reservation's only room is the guest of the reservation, too.
void copyGuestToReservation(Call &call, double room);
// A reserved stay that has a room moves in, and with a main guest everybody who is due by then.
void checkInReserved(Call &call, double id);
// Somebody whose check-out was a mistake has the room again, unless it is somebody else's.
void undoCheckOut(Call &call, double id);
// Who was expected by today and hasn't come. A reservation goes on for those who have, and for who comes later.
void markNoShow(Call &call, double id);
// What who sent the guests gets for the nights that are about to be charged, of those that fit a condition.
void recordCommissions(HotelDatabase &store, const QString &charges);
// A check-in says for which of the police's records it is.
void markPoliceRecordsDone(Call &call, const QVariantMap &valueMap);
