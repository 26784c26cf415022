#pragma once

#include "base/callback.h"
#include "base/merge.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

struct FormEdits;

// Returns the fields that the user has edited since `loaded`. Derived fields aren't included.
FormEdits findEditedFields(const FMasterDto &edited, const FMasterDto &loaded);

// Returns an error message if a colleague's change prevents some of the edits. Either the record was deleted, or rooms
// of the reservation were assigned: their nights can't be changed together any more, and it can't have fewer rooms.
// `merged` is the result of merging the edits into the server's current version.
QString lostEditsError(const FormEdits &edits, const FMasterDto &merged);

// Sends a merged stay. The arguments are the merged stay, the server's version and the fault handler of the request.
using SendMergedStay = Callback<FMasterDto, FMasterDto, Callback<Fault>>;

// Merges the user's edits since `loaded` into the server's current stay, and calls `send`. If a colleague changes the
// stay meanwhile, merges again. Before that, asks the user:
// - which value to keep, if a colleague has changed the same field. If it is the colleague's, calls `failed`.
// - whether to continue if the departure has already passed, or too few rooms are free. If not, calls `declined`.
// Also calls `failed` if the request fails, or if an edit isn't possible any more, for example because the guest was
// removed. Also calls `declined` if the stay would have nights before the business date.
void mergeAndSendEdits(const FMasterDto &edited, const FMasterDto &loaded, const SendMergedStay &send,
                       const Callback<Fault> &failed, const Callback<Fault> &declined);

// Merges, confirms and saves the user's edits. `beforeSending` is called right before the request is sent, with the
// merged stay and the server's version.
void mergeAndSaveEdits(const FMasterDto &edited, const FMasterDto &loaded, const Callback<FMasterDto> &saved,
                       const Callback<Fault> &failed, const Callback<FMasterDto, FMasterDto> &beforeSending = {});

// Returns which values a form must prefer when it is reloaded after a failed save. These are the server's if the user
// has decided to keep a colleague's values.
MergePreference mergePreferenceAfterFailedSave(const Fault &fault);
