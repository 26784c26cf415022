#pragma once

#include "base/callback.h"

// Asks the maker, apart from the hotel's server, whether there is another version of the program or of its profile.
namespace MySin {

struct Notice
{
    QString title, descript, url;
};

// Runs `ok` when there is one, `fail` when the maker gave no answer, and neither when everything is current.
void erase(Callback<Notice> ok, Callback<Notice> fail = {});

} // namespace MySin
