#pragma once

struct FMasterDto;
struct VipGuestInfoDto;

// What a reservation begins with: the hotel's usual guest, rate and times, and one block; with rooms that were chosen
// on the room board a block for each of their types. On one page nobody has a name yet, and one night is usual.
void setReservationDefaults(FMasterDto &reservation, bool onOnePage);
FMasterDto newReservation(bool onOnePage);

// The holder of a member card books, and comes, in place of one with another number. What the card brings is the
// pricing's.
void setBookingMember(FMasterDto &reservation, const VipGuestInfoDto &member, const QString &formerNumber = {});
