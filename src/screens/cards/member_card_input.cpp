#include "screens/cards/member_card_input.h"

#include "base/text/language.h"
#include "hotel/member/member_card.h"
#include "hotel/member/member_service.h"
#include "remote/call_context.h"
#include "ui/forms/control.h"
#include "ui/panels/the_alert.h"

MemberCardInput::MemberCardInput(QWidget *parent)
    : MemberCardNumberInput(parent)
{
    connect(this, &MemberCardNumberInput::fieldLeft, this, &MemberCardInput::openCardSearch);
}

const MemberWithCardDto &MemberCardInput::member() const
{
    static const MemberWithCardDto noMember;
    return text().trimmed() == selectedMember.cardInfoDto.cardBase.cardNo ? selectedMember : noMember;
}

void MemberCardInput::clear()
{
    latestMemberRequest.discardPending();
    selectedMember = {};
    QLineEdit::clear();
}

void MemberCardInput::openCardSearch()
{
    const auto enteredNumber = text().trimmed();
    if (enteredNumber.isEmpty())
        return clear();
    if (enteredNumber == selectedMember.cardInfoDto.cardBase.cardNo)
        return;
    // If the user closes the search without selecting a card, the field becomes empty. The previous card isn't
    // restored, because the user didn't want to charge it.
    const auto loadOrClearCard = [this](const QString &result, const QVariant &card) {
        if (result == ListMemberQueryWnd::closedWithoutCard)
            clear();
        else
            loadCardIfUsable(card);
    };
    ListMemberQueryWnd::open(enteredNumber, {this, loadOrClearCard}, purpose);
}

void MemberCardInput::loadCardIfUsable(const QVariant &card)
{
    const bool isActive = MivoUtil::isCardStatusActive(value(card, "sta").toString());
    const bool areInactiveCardsAccepted = purpose == MemberSearchPurpose::UseCoupon; // the coupons remain valid
    if (!isActive && !areInactiveCardsAccepted) {
        clear();
        TheAlert::showThen(Language::text("card_unavailable"),
                           {this, [this](TheAlert::Button) { setFocus(Qt::TabFocusReason); }});
        return;
    }
    const auto number = value(card, "card_no").toString();
    selectedMember = {};
    setText(number);
    const auto storeMember = latestMemberRequest([this](const std::optional<MemberWithCardDto> &found) {
        selectedMember = found.value_or(MemberWithCardDto());
        Q_EMIT memberLoaded();
    });
    const Callback<Fault> noFailureCallback;
    // If the user submits the form now, it waits for the following request, which gets this token.
    const ActionCallScope submitDelayScope(noFailureCallback, createSubmitDelayToken(this));
    CardFacadeService::fetchCardAndHolder(number, {this, storeMember});
}
