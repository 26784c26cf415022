#include "screens/cashier/receivables/account_head.h"

#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/receivable/receivable_service.h"
#include "local/codes/code_texts.h"
#include "remote/background.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/lists/list_view.h"
#include "ui/panels/callout_panel.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

namespace {

QString day(const QDateTime &date) { return date.toString("yyyy-MM-dd"); }

struct Fact
{
    const char *caption;
    QString (*text)(const ReceivableView &);
};
QString beyondLimit(const ReceivableView &view)
{
    const auto beyond = ArAccountDto::beyondLimit(view.account.owed(), view.account.credit.toDouble());
    return beyond > Money(0) ? LanguageUtil::getMessage(Language::text("ar_beyond"), beyond.toString()) : QString();
}
// Four columns, each read from top to bottom.
constexpr Fact table[] = {
    {"ar_owed", [](const ReceivableView &view) { return view.account.owed().toString(); }},
    {"credit_label", [](const ReceivableView &view) { return Money(view.account.credit.toDouble()).toString(); }},
    {"ar_owed_since", [](const ReceivableView &view) { return view.owedSince().toString("yyyy-MM-dd"); }},
    {"ar_client_type",
     [](const ReceivableView &view) {
         return MivoUtil::codeBaseCodeToDescript("ar_category", view.account.arCategory);
     }},
    {"ar_level",
     [](const ReceivableView &view) {
         return MivoUtil::codeBaseCodeToDescript("ar_limit_type", view.account.limitType);
     }},
    {"ar_cycle",
     [](const ReceivableView &view) {
         return MivoUtil::codeBaseCodeToDescript("ar_cycle_type", view.account.arCycle);
     }},
    {"ar_client_date_end",
     [](const ReceivableView &view) {
         return view.account.isPermanent == u'T' ? Language::text("ar_forver_accnt") : day(view.account.dep);
     }},
    {"ar_client_bianhao", [](const ReceivableView &view) { return view.account.manualNo; }},
    {"link_man", [](const ReceivableView &view) { return view.account.linkman; }},
    {"phone_no", [](const ReceivableView &view) { return view.account.phone; }},
    {"email", [](const ReceivableView &view) { return view.account.email; }},
    {"address", [](const ReceivableView &view) { return view.account.addess; }},
    {"sales_man",
     [](const ReceivableView &view) { return MivoUtil::translateToLocalLanguage("sales_man", view.account.salesman); }},
    {"remark", [](const ReceivableView &view) { return view.account.remark; }}};
constexpr int lines = 4;

struct PickLinked : ResultPanel<QString>
{
    PickLinked(const QVariantList &accounts, const QVariant &shown)
        : ResultPanel("ar_link")
    {
        arrowStyle = "top";
        auto *list = new Grid({{"id", "account_id_gridColumn_vy_ar_manage", 70},
                               {"name", "descript_name_gridColumn_vy_ar_manage", 280},
                               amountColumn("balance", "balance_gridColumn_vy_ar_manage", 100)});
        list->setFixedSize(Theme::size(480), Theme::size(200));
        list->setRows(accounts);
        list->select(shown);
        connect(list, &Grid::picked, this,
                [this](const QVariant &account) { finish(value(account, "id").toString()); });
        Column{list}.attachTo(content());
    }
};

} // namespace

AccountHead::AccountHead()
    : name(new ElidedLabel)
    , state(new ElidedLabel)
    , links(new QPushButton)
{
    setLook(this, "card");
    setLook(name, "title");
    auto *grid = new QGridLayout;
    grid->setHorizontalSpacing(Theme::size(Theme::Gap));
    grid->setVerticalSpacing(Theme::size(2));
    for (const auto &fact : table) {
        auto *caption = new ElidedLabel;
        setText(caption, fact.caption);
        setLook(caption, "muted");
        const int place = int(facts.size());
        facts << new ElidedLabel;
        grid->addWidget(caption, place % lines, place / lines * 2);
        grid->addWidget(facts.last(), place % lines, place / lines * 2 + 1);
        grid->setColumnStretch(place / lines * 2 + 1, 1);
    }
    setLook(facts[0], "title");
    setLook(links, "link");
    links->hide();
    followLanguage(links, [this] { showLinkCount(); });
    connect(links, &QPushButton::clicked, this, [this] {
        (new PickLinked(linked, QVariantMap{{"id", shown}}))->open(links, {this, [this](const QString &id) {
                                                                               Q_EMIT linkPicked(id);
                                                                           }});
    });
    auto *btnClose = pushButton("close_label", this, [this] { Q_EMIT closePressed(); });
    Column{Row{noMargin, name, state, stretch, links, btnClose}, grid}.attachTo(this);
}

void AccountHead::show(const ReceivableView &view)
{
    name->setText(view.account.id + u' ' + view.account.name);
    const auto stopped = view.account.isStopped() ? Language::text("stop_use") : QString();
    state->setText((stopped + u' ' + beyondLimit(view)).trimmed());
    setLook(state, "error");
    for (int i = 0; i < facts.size(); ++i)
        facts[i]->setText(table[i].text(view));
}

void AccountHead::showLinks(const ArAccountDto &account)
{
    latest.forget();
    takeLinks({});
    if (!account.isLinked())
        return;
    shown = account.id;
    const Unheard quiet;
    ArAccountFacade::findArByArid("0", account.linkId,
                                  {this, latest([this](const QList<ArAccountDto> &accounts) { takeLinks(accounts); })});
}

void AccountHead::takeLinks(QList<ArAccountDto> accounts)
{
    accounts.removeIf(std::mem_fn(&ArAccountDto::isNew));
    linked = asRows(accounts);
    showLinkCount();
    links->setVisible(linked.size() > 1);
}

void AccountHead::showLinkCount() { links->setText(Language::text("ar_link_xing") + QString::number(linked.size())); }
