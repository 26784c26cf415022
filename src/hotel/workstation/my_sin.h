#pragma once

#include "base/callback.h"

// Checks whether the vendor offers another version of the program, or of its configuration ("profile").
namespace MySin {

struct UpdateNotice
{
    QString title, descript;
    QString url; // page with the new version; after a failure, the URL that was requested
};

// Erases nothing, in spite of its name. Fetches the latest version numbers from the vendor's server. Calls `ok` with a
// notice for the user if one of them is different, and `fail` if the server can't be reached. Calls nothing if
// everything is up to date.
void erase(Callback<UpdateNotice> ok, Callback<UpdateNotice> fail = {});

} // namespace MySin
