#include "screens/cards/list_member_query_wnd.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/member/member.h"
#include "screens/cards/member_cards.h"
#include "ui/panels/dialog.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

struct MemberSearchWnd : AbstractWnd
{
    explicit MemberSearchWnd(const QString &purpose)
        : AbstractWnd("list_mem_title")
        , purpose(purpose)
    {
        memberList->setMinimumSize(Theme::size(710), Theme::size(320));
        if (purpose == MemberSearchPurpose::ShowCard)
            addScreenActions();
        else
            addSelectionButtons();
    }

    void addScreenActions()
    {
        // The caller gets no card, because the action opens the card's screen instead.
        const auto closeWindow = [this] { closeWithResult(ListMemberQueryWnd::closedWithoutCard); };
        constexpr auto actionOnEnter = "list_mem_account_label"; // opens the accounts for stored value
        auto *actions =
            new SelectedRowActions<>(memberList, createActionsToOpenCardScreens(closeWindow), actionOnEnter);
        Column{memberList, Row{noMargin, {new ActionBar(actions), 1}, createCancelButton()}}.attachTo(content());
    }

    void addSelectionButtons()
    {
        // UseCard is the default purpose. If the window doesn't ask, the result is always guestIsHolder.
        const bool asksIfGuestIsHolder = purpose.isEmpty() || purpose == MemberSearchPurpose::UseCard;
        auto *acceptCardButton = createPushButton(asksIfGuestIsHolder ? "list_mem_charge_self_label" : "okLabel", this,
                                                  [this] { acceptSelectedCard(ListMemberQueryWnd::guestIsHolder); });
        setDefaultButton(acceptCardButton);
        Row buttons{stretch, acceptCardButton};
        if (asksIfGuestIsHolder)
            buttons->addWidget(createPushButton("list_mem_charge_not_self_label", this,
                                                [this] { acceptSelectedCard(ListMemberQueryWnd::guestIsNotHolder); }));
        buttons->addWidget(createCancelButton());
        Column{memberList, buttons}.attachTo(content());
        connect(memberList->grid, &Grid::rowActivated, this,
                [this] { acceptSelectedCard(ListMemberQueryWnd::guestIsHolder); });
    }

    QPushButton *createCancelButton()
    {
        return createPushButton("cancelLabel", this, [this] { handleCloseRequest(); });
    }

    void setInitialFocus() override { searchInput->setFocus(Qt::PopupFocusReason); }
    void handleCloseRequest() override { closeWithResult(ListMemberQueryWnd::closedWithoutCard); }

    void acceptSelectedCard(const QString &result)
    {
        const auto selectedCard = memberList->selected().value(0);
        QString error;
        if (!selectedCard.isValid())
            error = Language::text("list_mem_card_prompt");
        else if (purpose != MemberSearchPurpose::UseCoupon)
            error = MivoUtil::memberCardUseError(selectedCard, DateUtils::serverTime());
        if (error.isEmpty())
            closeWithResult(result, selectedCard);
        else
            memberList->showTextBelowList(error);
    }
    void closeWithResult(const QString &result, const QVariant &card = {})
    {
        const auto reportSelection = std::exchange(selectionCallback, {}); // each search has only one result
        dismiss();
        reportSelection(result, card);
    }

    ListView::Table createSearchTableDefinition()
    {
        auto table = memberCardSearchTableDefinition(searchInput);
        if (purpose == MemberSearchPurpose::PayWithMoney)
            table.filterOrSortRows = removeCardsWithoutStoredValue;
        return table;
    }
    static QVariantList removeCardsWithoutStoredValue(QVariantList cards)
    {
        cards.removeIf([](const QVariant &card) { return value(card, "isAccount") == "F"; });
        return cards;
    }

    const QString purpose; // one of MemberSearchPurpose
    QLineEdit *searchInput = new QLineEdit;
    ListView *memberList = new ListView(createSearchTableDefinition());
    ListMemberQueryWnd::SelectionCallback selectionCallback;
};

} // namespace

Popup *ListMemberQueryWnd::open(const QString &searchStr, const SelectionCallback &handleSelection,
                                const QString &purpose)
{
    static QPointer<MemberSearchWnd> window;
    // A window that is still open for the same purpose is used again. Its previous caller then gets no result. A window
    // for another purpose stays open below the new one.
    const bool isOpenForSamePurpose = window && window->isOpen() && window->purpose == purpose;
    if (!isOpenForSamePurpose)
        window = new MemberSearchWnd(purpose);
    window->selectionCallback = handleSelection;
    window->searchInput->setText(searchStr.trimmed());
    window->open();
    if (!searchStr.trimmed().isEmpty())
        window->memberList->submitSearch();
    return window;
}
