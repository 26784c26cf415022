#pragma once

#include "base/callback.h"

// Changes the user's password. The server decides whether the new one is secure enough.
namespace PwdUpdateView {
void open();
}

// Asks for the user's own password. Runs `proceed` only if it is correct.
namespace PwdCheckView {
void open(const QString &titleKey, const Callback<> &proceed);
}

// Shows the logged-in user and the shift.
namespace UserInfoView {
void open();
}
