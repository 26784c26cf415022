#pragma once

#include "hotel/folio/folio.h"

// The remark of a folio line, and the way to the account that a transferred line came from or went to.
namespace AccountRemarkWnd {
void open(const AccountTransRmDto &line, bool history);
}
