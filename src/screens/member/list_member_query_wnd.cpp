#include "screens/member/list_member_query_wnd.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/member/member.h"
#include "hotel/system/common_service.h"
#include "hotel/system/sql.h"
#include "local/code_lists.h"
#include "ui/grids/grid.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

QString state(const QVariant &card)
{
    const auto states = Language::list("cardSta_arr");
    for (const auto &state : states)
        if (value(state, "code") == value(card, "sta"))
            return localValue(state, "descript|descriptEn").toString();
    return value(card, "sta").toString();
}

} // namespace

ListMemberQueryWnd *ListMemberQueryWnd::open(const QString &searchStr, Picked picked)
{
    static QPointer<ListMemberQueryWnd> window;
    if (!window || !window->isOpen())
        window = new ListMemberQueryWnd;
    window->picked = std::move(picked);
    window->searchInput->setText(searchStr.trimmed());
    if (!window->isOpen())
        window->AbstractWnd::open({window, [] { window->finish("close"); }});
    if (!searchStr.trimmed().isEmpty())
        window->search();
    return window;
}

ListMemberQueryWnd::ListMemberQueryWnd()
    : AbstractWnd("list_mem_title")
    , searchInput(new QLineEdit)
    , memberList(new Grid({{"card_no", "card_no_gridColumn", 120},
                           {"name", "name", 110},
                           {"id_no", "id_card_no", 180},
                           {"mobile", "mobile_gridColumn_vy_list_mem_title", 110},
                           {"level_descript|level_descript_en", "card_level_gridColumn", 90},
                           {.title = "cardSta", .width = 80, .text = state}}))
    , note(new QLabel)
    , selfBtn(new QPushButton)
    , notSelfBtn(new QPushButton)
{
    auto *searchBtn = new QPushButton, *cancelBtn = new QPushButton;
    setPlaceholder(searchInput, "list_mem_query_prompt");
    setText(searchBtn, "list_mem_query");
    setText(selfBtn, "list_mem_charge_self_label");
    setText(notSelfBtn, "list_mem_charge_not_self_label");
    setText(cancelBtn, "cancelLabel");
    setDefaultButton(selfBtn);
    memberList->setIdentity("card_no");
    memberList->setMinimumSize(Theme::size(710), Theme::size(240));
    Column{Row{{searchInput, 1}, searchBtn}, memberList, Row{{note, 1}, selfBtn, notSelfBtn, cancelBtn}}.attachTo(
        content());

    connect(searchBtn, &QPushButton::clicked, this, &ListMemberQueryWnd::search);
    connect(searchInput, &QLineEdit::returnPressed, this, &ListMemberQueryWnd::search);
    connect(memberList, &Grid::picked, this, [this] { use("self"); });
    connect(selfBtn, &QPushButton::clicked, this, [this] { use("self"); });
    connect(notSelfBtn, &QPushButton::clicked, this, [this] { use("notSelf"); });
    connect(cancelBtn, &QPushButton::clicked, this, [this] { finish("close"); });
}

void ListMemberQueryWnd::focusStart() { searchInput->setFocus(Qt::PopupFocusReason); }

void ListMemberQueryWnd::search()
{
    const auto typed = searchInput->text().trimmed();
    if (typed.isEmpty())
        return;
    FCommonFacadeService::listBySyslistMeta(
        {}, "list_member_card_f",
        sqlText(u"c.card_no = ? OR m.id_no = ? OR m.mobile = ? OR m.name LIKE ?", {typed, typed, typed, typed + '%'}),
        {this, latest([this](const QVariantList &cards) {
             memberList->setRows(cards);
             note->setText(cards.isEmpty() ? Language::text("member_notfind") : QString());
             if (cards.isEmpty())
                 return searchInput->selectAll();
             memberList->select(cards.first());
             memberList->setFocus(Qt::OtherFocusReason);
         })});
}

void ListMemberQueryWnd::use(const QString &action)
{
    const auto card = memberList->selectedItem();
    const auto fault =
        card.isValid() ? MivoUtil::cardFault(card, DateUtils::serverTime()) : Language::text("list_mem_card_prompt");
    note->setText(fault);
    if (fault.isEmpty())
        finish(action, card);
}

void ListMemberQueryWnd::finish(const QString &action, const QVariant &card)
{
    const auto answer = std::exchange(picked, {});
    close(false);
    answer(action, card);
}
