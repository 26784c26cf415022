#pragma once

struct FMasterDto;
struct VipGuestInfoDto;

// Sets the hotel's default values, and adds a block for each room type that the user has selected in the room overview,
// or one block if no room was selected. With `onOnePage`, for the form that shows a reservation on a single page, the
// guest gets no default name, and the stay always has one night.
void setReservationDefaults(FMasterDto &reservation, bool onOnePage);
FMasterDto createDefaultReservation(bool onOnePage);

// Copies the data of a member to the contact person and to the guest. If the user had selected another member before,
// `formerNumber` is the phone number of that member, which is replaced. Pricing applies the benefits of the member's
// card.
void copyMemberDataToGuest(FMasterDto &reservation, const VipGuestInfoDto &member, const QString &formerNumber = {});
