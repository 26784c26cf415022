#pragma once

#include "hotel/member/member.h"
#include "local/codes/payment_kind.h"

// Checks that the guest who pays is the card's holder, in the way that the hotel requires for this kind of payment.
// Calls `passed` if the check succeeds, or if a supervisor approves the payment. The dialog also shows `amount`, if
// there is one.
void verifyCardHolder(const MemberWithCardDto &member, PaymentKind kind, Money amount, const Callback<> &passed);

namespace CheckCardPwdWnd {
void open(const MemberWithCardDto &vipDto, Money money, const Callback<> &passed);
}

// Asks for the member's pay code, which the server checks.
namespace EditVerifyCardPayCodeWnd {
void open(const MemberWithCardDto &vipDto, Money money, const Callback<> &passed);
}
