#pragma once

#include "app/records/actions.h"
#include "hotel/guest/guest_file.h"
#include "ui/forms/record_store.h"

// One person may have come under two names: the other profile is chosen, and its stays go to this one.
void mergeProfiles(const RecordStore<GuestFile> &guests, const GuestFile &stays, const CompletionHandler &done);
