#include "screens/cashier/receivables/account_head.h"

#include "base/text/language.h"
#include "hotel/receivable/receivable_service.h"
#include "local/codes/code_texts.h"
#include "remote/background.h"
#include "ui/forms/layout.h"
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
    {"ar_client_date_end",
     [](const ReceivableView &view) {
         return view.account.isPermanent == u'T' ? Language::text("ar_forver_accnt") : day(view.account.dep);
     }},
    {"link_man", [](const ReceivableView &view) { return view.account.linkman; }},
    {"phone_no", [](const ReceivableView &view) { return view.account.phone; }},
    {"email", [](const ReceivableView &view) { return view.account.email; }},
    {"sales_man",
     [](const ReceivableView &view) { return MivoUtil::translateToLocalLanguage("sales_man", view.account.salesman); }},
    {"ar_client_bianhao", [](const ReceivableView &view) { return view.account.manualNo; }},
    {"remark", [](const ReceivableView &view) { return view.account.remark; }}};
constexpr int lines = 3;

} // namespace

AccountHead::AccountHead()
    : name(new ElidedLabel)
    , state(new ElidedLabel)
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
    Row title{noMargin, name, state, stretch};
    links = new QHBoxLayout;
    links->setSpacing(Theme::size(2 * Theme::Gap));
    title->addLayout(links);
    Column{title, grid}.attachTo(this);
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
    while (auto *item = links->takeAt(0)) {
        delete item->widget();
        delete item;
    }
    latest.forget();
    if (!account.isLinked())
        return;
    const Unheard quiet;
    const auto offer = [this, id = account.id](const QList<ArAccountDto> &linked) {
        for (const auto &other : linked) {
            if (other.id.isEmpty() || other.id == id)
                continue;
            auto *link = new QPushButton(other.name);
            setLook(link, "link");
            connect(link, &QPushButton::clicked, this, [this, id = other.id] { Q_EMIT linkPicked(id); });
            links->addWidget(link);
        }
    };
    ArAccountFacade::findArByArid("0", account.linkId, {this, latest(offer)});
}
