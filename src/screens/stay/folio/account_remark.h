#pragma once

#include "hotel/folio/folio.h"

// Edits the remark of a folio line, which is a charge or a payment. If the line was transferred, the dialog has a
// link to the other account.
namespace AccountRemarkWnd {
void open(const AccountTransRmDto &line, bool isHistory);
}
