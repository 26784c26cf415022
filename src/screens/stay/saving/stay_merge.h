#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

struct FormEdits;

// Returns the fields that the user has edited since `loaded`. Derived fields aren't included.
FormEdits findEditedFields(const FMasterDto &edited, const FMasterDto &loaded);

// Three-way merge: applies the user's edits since `loaded` to the server's current version. `proceed` receives the
// merged stay and the server's version. If a colleague has changed the same field, asks which value to keep. Calls
// `failed` if the user keeps the colleague's value, or if an edit isn't possible any more, for example because the
// guest was removed meanwhile. The fault is marked as reported, because the user has already seen the reason.
void mergeStayWithServer(const FMasterDto &edited, const FMasterDto &loaded,
                         const Callback<FMasterDto, FMasterDto> &proceed, const Callback<Fault> &failed);

// Merges the user's edits into the server's current stay, and asks for confirmation if the departure has already passed
// or too few rooms are free. After a question, merges again, because a colleague may have changed the stay meanwhile.
// Questions in `confirmedQuestions` aren't asked again. `proceed` receives the merged stay and the server's version.
// Calls `declined` if the user refuses, or if the stay would have nights before the business date.
void mergeAndConfirmEdits(const FMasterDto &edited, const FMasterDto &loaded,
                          const Callback<FMasterDto, FMasterDto> &proceed, const Callback<Fault> &failed,
                          const Callback<Fault> &declined,
                          const std::shared_ptr<QStringList> &confirmedQuestions = std::make_shared<QStringList>());

// Merges, confirms and saves the user's edits. `beforeSending` is called right before the request is sent, with the
// merged stay and the server's version.
void mergeAndSaveEdits(const FMasterDto &edited, const FMasterDto &loaded, const Callback<FMasterDto> &saved,
                       const Callback<Fault> &failed, const Callback<FMasterDto, FMasterDto> &beforeSending = {});
