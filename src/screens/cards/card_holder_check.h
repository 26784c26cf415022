#pragma once

#include "hotel/member/member.h"
#include "local/codes/payment_kind.h"

// Checks that the paying guest is the card's holder, in the way that the hotel requires for this kind of payment.
// Calls `passed` if the check succeeds, or if a supervisor approves the payment. If `amount` is set, the dialog
// displays it.
void verifyCardHolder(const MemberWithCardDto &member, PaymentKind kind, Money amount, const Callback<> &passed);

// The following dialogs always ask. verifyCardHolder() opens one of them only if the hotel requires the check.

// Asks for the card's password.
namespace CheckCardPwdWnd {
void open(const MemberWithCardDto &member, Money amount, const Callback<> &passed);
}

// Asks for the member's pay code, which the server checks.
namespace EditVerifyCardPayCodeWnd {
void open(const MemberWithCardDto &member, Money amount, const Callback<> &passed);
}
