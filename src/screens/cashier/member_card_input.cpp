#include "screens/cashier/member_card_input.h"

#include "base/language.h"
#include "hotel/member/member_card.h"
#include "hotel/member/member_service.h"
#include "screens/member/list_member_query_wnd.h"
#include "ui/panels/the_alert.h"

MemberCardInput::MemberCardInput(QWidget *parent)
    : CardNumberInput(parent)
{
    connect(this, &CardNumberInput::entered, this, &MemberCardInput::find, Qt::QueuedConnection);
}

void MemberCardInput::clear()
{
    latest.forget();
    payer = {};
    QLineEdit::clear();
}

void MemberCardInput::find()
{
    const auto typed = text().trimmed();
    if (typed.isEmpty())
        return clear();
    if (typed == payer.cardInfoDto.cardBase.cardNo)
        return;
    ListMemberQueryWnd::open(typed, {this, [this](const QString &action, const QVariant &card) {
                                         if (action == u"close")
                                             setText(payer.cardInfoDto.cardBase.cardNo);
                                         else
                                             take(card);
                                     }});
}

void MemberCardInput::take(const QVariant &card)
{
    const auto refuse = [this](const char *why) {
        clear();
        TheAlert::show(Language::text(why), Language::text("system_hint_colon"), TheAlert::OK, nullptr,
                       {this, [this](TheAlert::Button) { setFocus(Qt::TabFocusReason); }});
    };
    const auto sta = value(card, "sta").toString();
    if (sta != u"I" && sta != u"Y")
        return refuse("card_unavailable");
    const auto number = value(card, "card_no").toString();
    payer = {};
    setText(number);
    CardFacadeService::findPersonWithCardByCardNo(
        number, "F", {this, latest([this, refuse](const std::optional<MemberWithCardDto> &found) {
                          const auto member = found.value_or(MemberWithCardDto());
                          const auto &card = member.cardInfoDto;
                          // The card's password can't be asked for here.
                          if (MivoUtil::showPassword(card.cardType.passwordValidate, card.cardBase.password))
                              return refuse("sale_card_password");
                          payer = member;
                      })});
}
