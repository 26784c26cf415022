#include "screens/member/list_member_query_wnd.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/member/member.h"
#include "local/codes/code_lists.h"
#include "ui/lists/list_view.h"
#include "ui/panels/dialog.h"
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

QVariant idNo(const QVariant &card) { return maskedNumbers(value(card, "id_no").toString()); }

struct MemberCards : AbstractWnd
{
    MemberCards()
        : AbstractWnd("list_mem_title")
    {
        auto *selfBtn = pushButton("list_mem_charge_self_label", this, [this] { use("self"); });
        setDefaultButton(selfBtn);
        memberList->setMinimumSize(Theme::size(710), Theme::size(320));
        Column{memberList,
               Row{stretch, selfBtn, pushButton("list_mem_charge_not_self_label", this, [this] { use("notSelf"); }),
                   pushButton("cancelLabel", this, [this] { closeRequested(); })}}
            .attachTo(content());
        connect(memberList->grid, &Grid::picked, this, [this] { use("self"); });
    }

    void focusStart() override { searchInput->setFocus(Qt::PopupFocusReason); }
    void closeRequested() override { finish("close"); }

    void use(const QString &action)
    {
        const auto card = memberList->selected().value(0);
        const auto fault = card.isValid() ? MivoUtil::cardFault(card, DateUtils::serverTime())
                                          : Language::text("list_mem_card_prompt");
        if (fault.isEmpty())
            finish(action, card);
        else
            memberList->say(fault);
    }
    void finish(const QString &action, const QVariant &card = {})
    {
        const auto answer = std::exchange(picked, {});
        close(false);
        answer(action, card);
    }

    QLineEdit *searchInput = new QLineEdit;
    ListView *memberList =
        new ListView({.source = "list_member_card_f",
                      .columns = {{"card_no", "card_no_gridColumn", 120},
                                  {"name", "name", 110},
                                  {.title = "id_card_no", .width = 110, .text = idNo},
                                  {"mobile", "mobile_gridColumn_vy_list_mem_title", 110},
                                  {"level_descript|level_descript_en", "card_level_gridColumn", 90},
                                  {.title = "cardSta", .width = 80, .text = state}},
                      .identity = "card_no",
                      .search = {{"list_mem_query_prompt", searchInput,
                                  "c.card_no = ? OR m.id_no = ? OR m.mobile = ? OR m.name LIKE ?%"}},
                      .searchedOnly = true,
                      .show =
                          [this](QVariantList rows) {
                              if (wndType == u"account")
                                  rows.removeIf([](const QVariant &card) { return value(card, "isAccount") == "F"; });
                              return rows;
                          },
                      .nothingFound = "member_notfind"});
    ListMemberQueryWnd::Picked picked;
    QString wndType;
};

} // namespace

Popup *ListMemberQueryWnd::open(const QString &searchStr, const Picked &picked, const QString &wndType)
{
    static QPointer<MemberCards> window;
    if (!window || !window->isOpen())
        window = new MemberCards;
    window->picked = picked;
    window->wndType = wndType;
    window->searchInput->setText(searchStr.trimmed());
    window->AbstractWnd::open();
    if (!searchStr.trimmed().isEmpty())
        window->memberList->find();
    return window;
}
