#include "screens/cards/card_holder_check.h"

#include "app/rights.h"
#include "hotel/member/member_card.h"
#include "hotel/member/member_service.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/theme/theme.h"

#include <QLabel>

namespace {

using SecretVerifier = std::function<void(const QString &secret, const Callback<bool> &answer)>;

// Asks for the card's password or the member's pay code.
void promptCardSecret(const char *titleKey, const char *captionKey, const MemberWithCardDto &member, Money amount,
                      const SecretVerifier &verify, const Callback<> &passed)
{
    const auto &card = member.cardInfoDto.cardBase.cardNo;
    const auto &name = member.memberInfoDto.memberBase.name;
    auto *secretInput = new PasswordInput;
    secretInput->setMinimumWidth(Theme::size(180));
    const auto verifySecret = [=](const QVariantMap &, const CompletionHandler &done) {
        const auto acceptOrReject = [=](bool isCorrect) {
            if (isCorrect)
                return done();
            secretInput->clear();
            rejectField(secretInput, "password_error");
        };
        verify(secretInput->text(), {secretInput, acceptOrReject});
    };
    const auto isAmountShown = [amount] { return amount.hasValue(); };
    constexpr auto noFieldName = ""; // labels aren't part of the form's values
    auto *dialog =
        new FormDialog(titleKey, QVariantMap(),
                       {{noFieldName, "vip_no_colon" /* "Member no." */, new QLabel(card + "  " + name)},
                        {noFieldName, "money_colon", new QLabel(amount.toString()), {.isShown = isAmountShown}},
                        {"secret", captionKey, secretInput, {.check = required("edit_card_entry_password")}}},
                       verifySecret);
    // Instead of the guest's secret, a supervisor can enter a password. The server logs this with the card.
    const CheckUserAuth::AffectedRecords affectedCard{.accounts = QStringList{card}, .guestNames = QStringList{name}};
    dialog->addCloseLink("supervisor_title", [=] { CheckUserAuth::check("member!chargeNoPwd", affectedCard, passed); });
    dialog->open(passed);
}

} // namespace

void verifyCardHolder(const MemberWithCardDto &member, PaymentKind kind, Money amount, const Callback<> &passed)
{
    const auto &card = member.cardInfoDto;
    // Despite its name, showPassword() only says whether the holder must enter one.
    const bool isCheckRequired = MivoUtil::showPassword(card.cardType.passwordValidate, card.cardBase.password);
    if (!isCheckRequired)
        return passed();
    // The pay code is only for money on the card. For points, the holder enters the password.
    const bool isPayCodeUsed = kind == PaymentKind::StoredValue && isOptionOn("member", "use_pay_code_validate");
    if (isPayCodeUsed)
        EditVerifyCardPayCodeWnd::open(member, amount, passed);
    else
        CheckCardPwdWnd::open(member, amount, passed);
}

void CheckCardPwdWnd::open(const MemberWithCardDto &member, Money amount, const Callback<> &passed)
{
    // The password can be compared here, because the card's data contains it.
    const auto verifyPassword = [password = member.cardInfoDto.cardBase.password](const QString &enteredPassword,
                                                                                  const Callback<bool> &answer) {
        answer(enteredPassword == password);
    };
    promptCardSecret("check_card_pwd", "basic:password", member, amount, verifyPassword, passed);
}

void EditVerifyCardPayCodeWnd::open(const MemberWithCardDto &member, Money amount, const Callback<> &passed)
{
    const auto verifyPayCode = [memberId = member.memberInfoDto.memberBase.id](const QString &enteredCode,
                                                                               const Callback<bool> &answer) {
        CardFacadeService::findAndCheckCardPayCodeByMemberId(memberId, enteredCode, answer);
    };
    promptCardSecret("card_holder_check", "card_pay_code", member, amount, verifyPayCode, passed);
}
