#include "screens/cards/card_holder_check.h"

#include "app/rights.h"
#include "hotel/member/member_card.h"
#include "hotel/member/member_service.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/theme/theme.h"

#include <QLabel>

namespace {

using Check = std::function<void(const QString &secret, const Reply<bool> &answer)>;

void ask(const char *title, const char *caption, const MemberWithCardDto &member, Money money, const Check &check,
         const Reply<> &passed)
{
    const auto &card = member.cardInfoDto.cardBase.cardNo;
    const auto &name = member.memberInfoDto.memberBase.name;
    const auto hasAmount = [money] { return money.isSet(); };
    auto *secret = new PasswordInput;
    secret->setMinimumWidth(Theme::size(180));
    auto *dialog = new FormDialog(title, QVariantMap(),
                                  {{{}, "vip_no_colon", new QLabel(card + "  " + name)},
                                   {{}, "money_colon", new QLabel(money.toString()), {.shows = hasAmount}},
                                   {"secret", caption, secret, {.check = required("edit_card_entry_password")}}},
                                  [=](const QVariantMap &, const Done &done) {
                                      check(secret->text(), {secret, [=](bool isRight) {
                                                                 if (isRight)
                                                                     return done();
                                                                 secret->clear();
                                                                 refuseField(secret, "password_error");
                                                             }});
                                  });
    dialog->addLink("supervisor_title", [=] {
        CheckUserAuth::check("member!chargeNoPwd", {QStringList{card}, QStringList{name}}, passed);
    });
    dialog->open(passed);
}

} // namespace

void askCardHolder(const MemberWithCardDto &member, PayKind kind, Money amount, const Reply<> &passed)
{
    const auto &card = member.cardInfoDto;
    if (!MivoUtil::showPassword(card.cardType.passwordValidate, card.cardBase.password))
        passed();
    else if (kind == PayKind::StoredValue && isOn("member", "use_pay_code_validate"))
        EditVerifyCardPayCodeWnd::open(member, amount, passed);
    else
        CheckCardPwdWnd::open(member, amount, passed);
}

void CheckCardPwdWnd::open(const MemberWithCardDto &vipDto, Money money, const Reply<> &passed)
{
    // The card comes with it.
    const auto check = [password = vipDto.cardInfoDto.cardBase.password](
                           const QString &typed, const Reply<bool> &answer) { answer(typed == password); };
    ask("check_card_pwd", "basic:password", vipDto, money, check, passed);
}

void EditVerifyCardPayCodeWnd::open(const MemberWithCardDto &vipDto, Money money, const Reply<> &passed)
{
    const auto check = [member = vipDto.memberInfoDto.memberBase.id](const QString &typed, const Reply<bool> &answer) {
        CardFacadeService::findAndCheckCardPayCodeByMemberId(member, typed, answer);
    };
    ask("card_holder_check", "card_pay_code", vipDto, money, check, passed);
}
