#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

struct FormEdits;

// Returns the fields that the user has edited since `loaded`. Derived fields aren't included.
FormEdits findEditedFields(const FMasterDto &edited, const FMasterDto &loaded);

// Three-way merge: applies the user's edits since `loaded` to the server's current version. `proceed` receives the
// merged stay and the server's version. If a colleague has changed the same field, asks which value to keep. Calls
// `failed` if the user keeps the colleague's value, or has edited a guest who was removed meanwhile. The fault is
// marked as reported, because the user has already seen the reason.
void mergeStayWithServer(const FMasterDto &edited, const FMasterDto &loaded,
                         const Callback<FMasterDto, FMasterDto> &proceed, const Callback<Fault> &failed);

// Merges and saves the user's edits. Asks for confirmation if too few rooms are free, and rejects nights before the
// business date. `beforeSending` is called right before the request is sent, with the merged stay and the server's
// version.
void mergeAndSaveEdits(const FMasterDto &edited, const FMasterDto &loaded, const Callback<FMasterDto> &saved,
                       const Callback<Fault> &failed, const Callback<FMasterDto, FMasterDto> &beforeSending = {});
// Asks for confirmation if the departure has already passed, or if too few rooms are free.
void confirmPastDepartureOrOverbooking(const FMasterDto &stay, const FMasterDto &current, const Callback<> &proceed,
                                       const Callback<Fault> &failed);
