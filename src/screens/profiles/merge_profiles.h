#pragma once

#include "app/records/actions.h"
#include "hotel/guest/editable_guest_profile.h"
#include "ui/forms/record_store.h"

// Asks the user for a duplicate profile of the same guest. Merges the duplicate into `target`, and deletes it.
void mergeProfiles(const RecordStore<EditableGuestProfile> &guests, const EditableGuestProfile &target,
                   const CompletionHandler &done);
