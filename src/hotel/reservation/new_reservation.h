#pragma once

struct FMasterDto;
struct VipGuestInfoDto;

// Sets the hotel's default values. Adds a block for each room type that the user has selected in the room overview, or
// a single block if the user hasn't selected any. `isOnePageForm` is for the form that shows a reservation on a single
// page. There, the guest gets no default name, and the stay always has one night.
void setReservationDefaults(FMasterDto &reservation, bool isOnePageForm);
FMasterDto createDefaultReservation(bool isOnePageForm);

// Copies the data of a member to the contact person and to the guest. If the user had selected another member before,
// `formerNumber` is that member's phone number, which is then replaced. The benefits of the member's card aren't
// applied here, but by the class Pricing.
void copyMemberDataToGuest(FMasterDto &reservation, const VipGuestInfoDto &member, const QString &formerNumber = {});
