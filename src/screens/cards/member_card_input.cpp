#include "screens/cards/member_card_input.h"

#include "base/text/language.h"
#include "hotel/member/member_service.h"
#include "remote/background.h"
#include "screens/cards/list_member_query_wnd.h"
#include "ui/forms/control.h"
#include "ui/panels/the_alert.h"

MemberCardInput::MemberCardInput(QWidget *parent)
    : CardNumberInput(parent)
{
    connect(this, &CardNumberInput::left, this, &MemberCardInput::find);
}

const MemberWithCardDto &MemberCardInput::member() const
{
    static const MemberWithCardDto nobody;
    return text().trimmed() == payer.cardInfoDto.cardBase.cardNo ? payer : nobody;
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
    ListMemberQueryWnd::open(typed,
                             {this,
                              [this](const QString &action, const QVariant &card) {
                                  if (action == u"close")
                                      setText(payer.cardInfoDto.cardBase.cardNo);
                                  else
                                      take(card);
                              }},
                             use);
}

void MemberCardInput::take(const QVariant &card)
{
    const auto sta = value(card, "sta").toString();
    if (use != u"coupon" && sta != u"I" && sta != u"Y") {
        clear();
        TheAlert::show(Language::text("card_unavailable"), Language::infoAlert(), TheAlert::OK, nullptr,
                       {this, [this](TheAlert::Button) { setFocus(Qt::TabFocusReason); }});
        return;
    }
    const auto number = value(card, "card_no").toString();
    payer = {};
    setText(number);
    const OnBehalf change({}, whatFollows(this)); // a form waits for whose it is
    CardFacadeService::findPersonWithCardByCardNo(number, "F",
                                                  {this, latest([this](const std::optional<MemberWithCardDto> &found) {
                                                       payer = found.value_or(MemberWithCardDto());
                                                   })});
}
