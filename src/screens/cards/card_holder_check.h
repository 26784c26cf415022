#pragma once

#include "hotel/member/member.h"
#include "local/codes/payment_kind.h"

// Who pays from a member's card shows first that it is theirs, or a supervisor vouches for them. `passed` is called
// then alone.

// In the way that the hotel wants for what the card pays with; nobody is asked where it wants none. Without an amount
// the hotel knows what it comes to.
void verifyCardHolder(const MemberWithCardDto &member, PaymentKind kind, Money amount, const Callback<> &passed);

// By the card's password.
namespace CheckCardPwdWnd {
void open(const MemberWithCardDto &vipDto, Money money, const Callback<> &passed);
}

// By the member's pay code, which the hotel's server knows.
namespace EditVerifyCardPayCodeWnd {
void open(const MemberWithCardDto &vipDto, Money money, const Callback<> &passed);
}
