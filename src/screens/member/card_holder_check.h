#pragma once

#include "hotel/member/member.h"

// Who pays from a member's card shows first that it is theirs, or a supervisor vouches for them. `passed` is called
// then alone.

// By the card's password.
namespace CheckCardPwdWnd {
void open(const MemberWithCardDto &vipDto, Money money, const Reply<> &passed);
}

// By the member's pay code, which the hotel's server knows.
namespace EditVerifyCardPayCodeWnd {
void open(const MemberWithCardDto &vipDto, Money money, const Reply<> &passed);
}
