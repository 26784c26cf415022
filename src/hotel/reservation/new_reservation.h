#pragma once

struct FMasterDto;
struct VipGuestInfoDto;

// Fills in the hotel's defaults and adds a block, or one for each room type that was selected on the room board.
// `onOnePage`: single-page forms have no default name, and begin with one night.
void setReservationDefaults(FMasterDto &reservation, bool onOnePage);
FMasterDto newReservation(bool onOnePage);

// Makes a member the booker and the guest. `formerNumber` is the phone number of the previous member, which is
// replaced. The benefits of the member's card are applied by Pricing.
void setBookingMember(FMasterDto &reservation, const VipGuestInfoDto &member, const QString &formerNumber = {});
