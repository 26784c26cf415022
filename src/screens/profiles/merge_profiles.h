#pragma once

#include "app/records/actions.h"
#include "hotel/guest/guest_file.h"
#include "ui/forms/record_store.h"

// Asks the user for another profile of the same guest, and merges that profile into `target`.
void mergeProfiles(const RecordStore<GuestFile> &guests, const GuestFile &target, const CompletionHandler &done);
