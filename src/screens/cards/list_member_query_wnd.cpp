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
    explicit MemberSearchWnd(const QString &wndType)
        : AbstractWnd("list_mem_title")
        , wndType(wndType)
    {
        memberList->setMinimumSize(Theme::size(710), Theme::size(320));
        auto *cancelButton = createPushButton("cancelLabel", this, [this] { handleCloseRequest(); });
        if (wndType == u"list") {
            auto *actionsOpeningCardScreens = new SelectedRowActions<>(
                memberList, createActionsToOpenCardScreens([this] { closeWithResult("close"); }),
                "list_mem_account_label");
            Column{memberList, Row{noMargin, {new ActionBar(actionsOpeningCardScreens), 1}, cancelButton}}.attachTo(
                content());
            return;
        }
        // For a payment, the number of the card is enough. So the window doesn't ask whether the guest is the card's
        // holder.
        const bool asksIfGuestIsHolder = wndType.isEmpty() || wndType == u"use";
        auto *acceptCardButton = createPushButton(asksIfGuestIsHolder ? "list_mem_charge_self_label" : "okLabel", this,
                                                  [this] { acceptSelectedCard("self"); });
        setDefaultButton(acceptCardButton);
        Row buttons{stretch, acceptCardButton};
        if (asksIfGuestIsHolder)
            buttons->addWidget(
                createPushButton("list_mem_charge_not_self_label", this, [this] { acceptSelectedCard("notSelf"); }));
        buttons->addWidget(cancelButton);
        Column{memberList, buttons}.attachTo(content());
        connect(memberList->grid, &Grid::rowActivated, this, [this] { acceptSelectedCard("self"); });
    }

    void setInitialFocus() override { searchInput->setFocus(Qt::PopupFocusReason); }
    void handleCloseRequest() override { closeWithResult("close"); }

    void acceptSelectedCard(const QString &action)
    {
        const auto selectedCard = memberList->selected().value(0);
        QString error;
        if (!selectedCard.isValid())
            error = Language::text("list_mem_card_prompt");
        else if (wndType != u"coupon")
            error = MivoUtil::memberCardUseError(selectedCard, DateUtils::serverTime());
        if (error.isEmpty())
            closeWithResult(action, selectedCard);
        else
            memberList->showTextBelowList(error);
    }
    void closeWithResult(const QString &action, const QVariant &card = {})
    {
        const auto callback = std::exchange(selectionCallback, {});
        dismiss();
        callback(action, card);
    }

    ListView::Table createSearchTableDefinition()
    {
        auto table = memberCardSearchTableDefinition(searchInput);
        if (wndType == u"account")
            table.filterOrSortRows = [](QVariantList cards) {
                cards.removeIf([](const QVariant &card) { return value(card, "isAccount") == "F"; });
                return cards;
            };
        return table;
    }

    const QString wndType;
    QLineEdit *searchInput = new QLineEdit;
    ListView *memberList = new ListView(createSearchTableDefinition());
    ListMemberQueryWnd::SelectionCallback selectionCallback;
};

} // namespace

Popup *ListMemberQueryWnd::open(const QString &searchStr, const SelectionCallback &handleSelection,
                                const QString &wndType)
{
    static QPointer<MemberSearchWnd> window;
    if (!window || !window->isOpen() || window->wndType != wndType)
        window = new MemberSearchWnd(wndType);
    window->selectionCallback = handleSelection;
    window->searchInput->setText(searchStr.trimmed());
    window->AbstractWnd::open();
    if (!searchStr.trimmed().isEmpty())
        window->memberList->submitSearch();
    return window;
}
