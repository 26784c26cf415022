#include "screens/cards/member_cards.h"

#include "app/records/list_screen.h"
#include "app/window/menu_bar.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/calls/sql.h"
#include "hotel/member/card_service.h"
#include "hotel/member/member_service.h"
#include "hotel/staff/session.h"
#include "ui/lists/change_log.h"
#include "ui/panels/fault_message.h"

#include <QLineEdit>

namespace {

QString memberCardStateText(const QVariant &card)
{
    const auto states = Language::itemsOfListText("cardSta_arr");
    for (const auto &state : states)
        if (value(state, "code") == value(card, "sta"))
            return localizedValue(state, "descript|descriptEn").toString();
    return value(card, "sta").toString();
}

QVariant maskedIdNo(const QVariant &card) { return maskCardAndIdNumbers(value(card, "id_no").toString()); }

// Some cards only collect points and have no account for money.
QString cardWithoutAccountError(const QVariant &card)
{
    return value(card, "isAccount") == "T" ? QString() : Language::text("card_without_account");
}

QVariantMap toCardListRow(const MemberWithCardDto &found)
{
    const auto &card = found.cardInfoDto.cardBase;
    const auto &member = found.memberInfoDto;
    return {{"card_no", card.cardNo},
            {"inner_card_no", card.innerCardNo},
            {"sta", card.sta},
            {"isAccount", "T"}, // unknown here; the user may look for the accounts
            {"memberId", member.memberBase.id.toId()},
            {"date_end", card.dateEnd},
            {"name", member.memberBase.name},
            {"id_no", member.memberBase.idNo},
            {"mobile", member.memberLinkBase.mobile}};
}

// Fetches each card, and passes all found ones to `answer`. If none is found, shows `originalFault`.
void fetchCardRows(const QStringList &cardNumbers, const ListCallback &answer, const Fault &originalFault)
{
    const auto pendingReplyCount = std::make_shared<qsizetype>(cardNumbers.size());
    const auto cards = std::make_shared<QVariantList>();
    const auto addCardAndAnswerIfLast = [=](const std::optional<MemberWithCardDto> &found) {
        if (found && !found->cardInfoDto.cardBase.cardNo.isEmpty())
            *cards << toCardListRow(*found);
        --*pendingReplyCount;
        const bool isLastReply = *pendingReplyCount == 0;
        if (!isLastReply)
            return;
        if (cards->isEmpty())
            MivoUtil::showFaultMessage(originalFault);
        else
            answer(*cards);
    };
    const Callback<Fault> skipCard{answer.owner(),
                                   [addCardAndAnswerIfLast](const Fault &) { addCardAndAnswerIfLast(std::nullopt); }};
    for (const auto &number : cardNumbers)
        CardFacadeService::fetchCardAndHolder(number, {answer.owner(), addCardAndAnswerIfLast}, skipCard);
}

// A second way to search, for servers that can't execute the normal search. Finds members only by the number of their
// identity document or card.
void fetchCardsByIdentityOrCardNumber(const QString &searchText, const ListCallback &answer, const Fault &originalFault)
{
    const auto fetchCardsOfMembers = [=](const QList<VipGuestInfoDto> &members) {
        QStringList cardNumbers;
        for (const auto &member : members)
            cardNumbers << member.cardNo;
        if (cardNumbers.isEmpty())
            cardNumbers << searchText; // may itself be a card number
        fetchCardRows(cardNumbers, answer, originalFault);
    };
    MemberQueryDto query;
    query.idNo = searchText;
    // If this request fails, too, its own fault is shown.
    FMemberFacadeService::listByMemberQueryDto(query, {answer.owner(), fetchCardsOfMembers});
}

void askForMemberOrCardLog(const QString &memberId, const QVariant &card)
{
    constexpr auto memberButton = TheAlert::YES, cardButton = TheAlert::NO;
    const auto openSelectedLog = [=](TheAlert::Button pressed) {
        if (pressed == memberButton)
            ChangeLog::open(StaticConst::MEMBER_LOG, memberId);
        else if (pressed == cardButton)
            ChangeLog::open(StaticConst::CARD_LOG, valueToText(value(card, "inner_card_no")));
    };
    QWidget *const noParent = nullptr;
    TheAlert::show(Language::text("member_log_whose"), Language::text("log"),
                   memberButton | cardButton | TheAlert::CANCEL, noParent,
                   {UserManager::sessionContext(), openSelectedLog},
                   {.defaultButtonFlag = memberButton,
                    .yesLabel = Language::text("mem_gridColumn"),
                    .noLabel = value(card, "card_no").toString()});
}

void openMemberLog(const QVariant &card)
{
    const auto memberId = valueToText(value(card, "memberId"));
    const auto openLogOrAsk = [=](const QVariantList &cardsOfMember) {
        if (cardsOfMember.size() > 1)
            askForMemberOrCardLog(memberId, card);
        else
            ChangeLog::open(StaticConst::MEMBER_CARD_LOG, memberId); // the changes of the member and of the only card
    };
    CardFacadeService::listCardByMemberId(memberId, {UserManager::sessionContext(), openLogOrAsk});
}

} // namespace

ListView::Table memberCardSearchTableDefinition(QLineEdit *searchInput)
{
    const auto searchCards = [searchInput](const ListQuery &query, const ListCallback &answer) {
        const auto retryByNumberOrShowFault = [=, searchText = searchInput->text().trimmed()](const Fault &fault) {
            const bool hasServerFailedToSearch = fault.kind == Fault::UnexpectedServerError;
            if (hasServerFailedToSearch && !searchText.isEmpty())
                return fetchCardsByIdentityOrCardNumber(searchText, answer, fault);
            MivoUtil::showFaultMessage(fault);
        };
        fetchList("ListMemberCard", query, answer, {answer.owner(), retryByNumberOrShowFault});
    };
    return {.source = searchCards,
            .columns = {{"card_no", "card_no_gridColumn", 120},
                        {"name", "name", 110},
                        {.title = "id_card_no", .width = 110, .text = maskedIdNo},
                        {"mobile", "mobile_gridColumn_vy_list_mem_title" /* "Mobile" */, 110},
                        {"level_descript|level_descript_en", "card_level_gridColumn", 90},
                        {.title = "cardSta", .width = 80, .text = memberCardStateText}},
            .identity = "card_no",
            .search = {{"list_mem_query_prompt", searchInput,
                        "c.card_no = ? OR m.id_no = ? OR " + phoneConditionWithPlaceholder("m.mobile") +
                            " OR m.name LIKE ?% OR m.name2 LIKE ?%"}},
            .requiresCondition = true, // without a condition, the server would return all members
            .emptyText = "member_notfind"};
}

QList<Action<QVariant>> createActionsToOpenCardScreens(const std::function<void()> &closeWindow)
{
    const auto createScreenAction = [closeWindow](const char *caption, const char *icon, const QString &screen) {
        const auto openScreen = [=](const QVariant &card) {
            closeWindow();
            Views::openClient(screen, card);
        };
        return Action<QVariant>{
            .caption = caption, .icon = icon, .isEnabled = &QVariant::isValid, .execute = openScreen};
    };
    auto openAccounts = createScreenAction("list_mem_account_label", "wallet", StaticConst::CLIENT_CARDACCOUNT);
    openAccounts.refusalReason = cardWithoutAccountError;
    const auto openPoints = createScreenAction("list_mem_point_label", "star", StaticConst::CLENT_CARDPOINT);
    auto openCoupons = createScreenAction("coupon", "gift", StaticConst::CLIENT_COUPON_MEMBER_DETAIL);
    openCoupons.permission = "member!seeCoupon";
    return {openAccounts,
            openPoints,
            openCoupons,
            {.caption = "log", .icon = "history", .isEnabled = &QVariant::isValid, .execute = openMemberLog}};
}

HistroyClient *createCardListScreen()
{
    auto table = memberCardSearchTableDefinition(new QLineEdit);
    table.requiresCondition = false; // lists all cards, divided into pages
    table.pageSize = 50;
    constexpr auto actionOnEnter = "list_mem_account_label"; // opens the accounts for stored value
    const auto noWindowToClose = [] {};
    const auto actions = createActionsToOpenCardScreens(noWindowToClose) << createReturnToHomeScreenAction();
    auto *cards = new ListScreen<>(table, actions, actionOnEnter);
    // The menu above the list lets the user open the next screen directly.
    constexpr int top = 0;
    static_cast<QBoxLayout *>(cards->layout())->insertWidget(top, new MivoMenuBar);
    return cards;
}
