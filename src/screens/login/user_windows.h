#pragma once

#include "base/callback.h"

// The user's own password. What makes a good one is the server's to judge.
namespace PwdUpdateView {
void open();
}

// Asks for the user's own password. Only the right one goes on.
namespace PwdCheckView {
void open(const QString &titleKey, const Callback<> &goOn);
}

// Who is logged in here, and for which shift.
namespace UserInfoView {
void open();
}
