#pragma once

#include "practice_hotel.h"

#include "hotel/stay/stay.h"

// The linked stays are those of the linked rooms or, for a reservation, those of its own rooms.
enum LinkedStays { WithLinkedStays, WithoutLinkedStays };
// Returns a stay with the guests who share its room, or a reservation with its blocks. A block is a number of rooms of
// the same type.
std::optional<FMasterDto> loadStay(HotelDatabase &database, double id, LinkedStays links = WithLinkedStays);
// Saves a stay, then the stays of the guests who share its room. Returns the id. If the guest shares the room of
// another one, `mainStay` is the stay of the main guest.
double saveStay(Call &call, FMasterDto stay, Num mainStay = {});
// Returns the stay of the main guest in the room of this stay. The returned dates are the first arrival and the last
// departure of all guests in the room.
MasterBase loadMainStay(Call &call, double id);
// Selects the main guest of a room again, after the status of one of its guests has changed. Guests in house take
// precedence over expected guests. The prices of the nights and the fixed charges move to the new main guest.
void reselectMainGuest(Call &call, double id);
// Sets the prices of the nights that have none yet, for a room or a block. A night costs the agreed price or that of
// the rate code. The other nights keep their prices until the rate code or the price of the stay changes.
void setNightPrices(Call &call, double stayOrBlock, const QList<RsvRate> &agreed = {});
// Adjusts the dates of a reservation to those of its guests who have arrived or are still expected. `id` is the id of
// the reservation or of one of its stays.
void updateReservationDates(Call &call, double id);
// Updates the price that stays and blocks display, which is that of their next night.
void updateDisplayedPrices(HotelDatabase &database);
// Returns the texts of the stay's summaries: messages, wake-up calls, rentals and fixed charges.
QVariantMap staySummaryTexts(HotelDatabase &database, double stay);
// Rejects the stay if its room can't be sold on one of the nights. The nights of `before`, the previous version of the
// stay, aren't checked.
void requireSellableNights(Call &call, double id, const MasterBase &before = {});
// Copies the guest of a stay to its reservation. Does nothing if the reservation has other rooms.
void copyGuestToReservation(Call &call, double stay);
// Checks in a reserved stay that has a room number. If it is the stay of the main guest, the other guests of the room
// who are expected by the same day are checked in, too.
void checkInReservedStay(Call &call, double id);
// Gives a guest the room and the night prices back after a check-out was undone. The stay must already be in house
// again. Rejected if another guest has the room now.
void restoreRoomAndPrices(Call &call, double id);
// Marks a stay as a no-show, because its guest was expected by today and hasn't arrived. The reservation stays valid
// for its guests who have already arrived or are expected later.
void markNoShow(Call &call, double id);
// Records the commissions of travel agents for the nights that are about to be charged. `condition` is SQL that selects
// some of these nights, such as "d.on_leaving". In it, `d` is a row of commission_due.
void recordCommissions(HotelDatabase &database, const QString &condition = "1");
// A check-in can contain the ids of police records in its `valueMap`. Marks these records as done.
void markPoliceRecordsCheckedIn(Call &call, const QVariantMap &valueMap);
