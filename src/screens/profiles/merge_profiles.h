#pragma once

#include "app/records/actions.h"
#include "hotel/guest/guest_file.h"
#include "ui/forms/record_store.h"

// Asks the user for a duplicate profile of the same guest. Merges the duplicate into `kept`, and deletes it.
void openProfileMergeForm(const RecordStore<GuestFile> &guests, const GuestFile &kept, const CompletionHandler &done);
