#include "screens/cashier/receivables/ar_account_client.h"

#include "app/records/action_views.h"
#include "base/text/language.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "screens/cashier/receivables/account_form.h"
#include "screens/cashier/receivables/account_head.h"
#include "screens/cashier/receivables/receivable_actions.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/form_dialog.h"
#include "ui/lists/list_view.h"
#include "ui/lists/tabs.h"
#include "ui/theme/label.h"

#include <QLineEdit>

namespace {

GridColumn sumColumn(const char *title, Money (ArAccount::*sum)() const)
{
    return {.title = title, .width = 90, .text = [sum](const QVariant &row) {
                return QVariant::fromValue((toRecord<ArAccount>(row).*sum)());
            }};
}

QVariant isAudited(const QVariant &row)
{
    return Language::text(toRecord<ArAccount>(row).isAudited() ? "ar_yishenhe" : "ar_weishenhe");
}

QVariant monthOf(const QVariant &row)
{
    const auto month = value(row, "nowDate").toDateTime();
    return !month.isValid()              ? Language::text("total")
           : month.date().year() == 1991 ? Language::text("earlier")
                                         : month.toString("yyyy-MM");
}

const QList<GridColumn> entryColumns{{"", "", 34, GridColumn::Select},
                                     {"bizDate", "biz_date", 90, GridColumn::Text, dayFormat},
                                     {"rmno", "room_no", 60},
                                     {"guestName", "guest_name", 120},
                                     {"taDescript|taDescriptEn", "descript", 130},
                                     sumColumn("charge_label", &ArAccount::charged),
                                     sumColumn("pay_label", &ArAccount::paid),
                                     sumColumn("balance", &ArAccount::owed),
                                     {.title = "sta_gridColumn", .width = 105, .text = isAudited},
                                     {.field = "taRemark", .title = "remark", .width = 120, .text = shownRemark}};
const QList<GridColumn> detailColumns{{"number", "account_num_gridColumn", 60},
                                      {"genDate", "ar_posted_at", 125, GridColumn::Text, "YYYY-MM-DD JJ:NN"},
                                      {"createDatetime", "ar_entered_at", 125, GridColumn::Text, "YYYY-MM-DD JJ:NN"},
                                      {"createUser", "user", 70},
                                      {"cashier", "cashier", 50},
                                      {"taNo", "taNo", 90},
                                      {"guestName", "guest_name", 110},
                                      {"taDescript|taDescriptEn", "descript", 120},
                                      sumColumn("charge_label", &ArAccount::charged),
                                      sumColumn("pay_label", &ArAccount::paid),
                                      sumColumn("balance", &ArAccount::owed)};
const QList<GridColumn> monthColumns{{.title = "month", .width = 120, .text = monthOf},
                                     amountColumn("charge", "charge_label", 120),
                                     amountColumn("pay", "pay_label", 120),
                                     amountColumn("balance", "ar_owed", 120)};

} // namespace

ArAccountClient::ArAccountClient()
    : head(new AccountHead)
    , tabs(new Tabs(
          {{"ar_step6_title", [this] { return makeEntries(); }}, {"ar_step1_title", [this] { return makeRecord(); }}}))
    , allBtnBar(new ButtonBar({"arr_all_eff"}, 90))
    , typeBtnBar(new ButtonBar({"ar_entries", "ar_by_month", "acc_over_detail_arr[2]"}, 100))
    , dg(new Grid)
    , sums(new ElidedLabel)
    , actions(new Actions<ReceivableView>(this, receivableActions(), [this] { return shown; }))
{
    setRefreshEnable(true);
    allBtnBar->setSelectedIndex(1);
    typeBtnBar->setSelectedIndex(Entries);
    connect(head, &AccountHead::linkPicked, this, [this](const QString &id) {
        Draft::leave(this, {this, [=, this] { load(id); }});
    });
    connect(head, &AccountHead::closePressed, this, [this] {
        Draft::leave(this, {this, [this] { container()->pop(); }});
    });
    connect(allBtnBar, &ButtonBar::changed, this, [this] { list(); });
    connect(typeBtnBar, &ButtonBar::changed, this, [this] { list(); });
    connect(dg, &Grid::rowsSelected, this, &ArAccountClient::choose);
    connect(actions, &ActionList::done, this, [this] {
        refresh();
        OCContainer::around(dg)->restOn(dg); // a late key presses nothing there
    });
    auto *views = new QWidget;
    Row{noMargin, typeBtnBar, allBtnBar, {sums, 1}}.attachTo(views);
    auto place = views->sizePolicy();
    place.setRetainSizeWhenHidden(true);
    views->setSizePolicy(place);
    sums->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(tabs, &Tabs::opened, views, [views](int tab) { views->setVisible(tab == 0); });
    Column{head, Row{noMargin, tabs->buttons, {views, 1}}, {tabs, 1}}.attachTo(this);
}

QWidget *ArAccountClient::makeEntries()
{
    auto *page = new OCContainer;
    connect(dg, &Grid::picked, this, [this](const QVariant &row) {
        if (!shown.openOnly || shown.chosen.size() != 1) // a late Enter opens no remark
            return;
        auto entry = toRecord<ArAccount>(row);
        const auto before = LineRemark::of(entry.taRemark);
        entry.taRemark = before.shown();
        (new FormDialog("remark", entry, {{"taRemark", "remark", new QLineEdit}},
                        [before](const ArAccount &typed, const Done &saved) {
                            ArAccountFacade::updateArAccountTa(typed.id.toString(), UserManager::getUserCode(),
                                                               before.edited(typed.taRemark), saved);
                        }))
            ->open(Done(
                this, [this] { list(); }, [this](const Fault &) { list(); }));
    });
    Column{noMargin, {dg, 1}, new ActionBar(actions, 5)}.attachTo(page);
    return page;
}

QWidget *ArAccountClient::makeRecord()
{
    auto *page = new OCContainer;
    form = new AccountForm(page, {});
    connect(form, &ActionList::done, this, &ArAccountClient::refresh);
    Column{noMargin, {form->page(3), 1}}.attachTo(page);
    form->show(shown.account); // which of its fields stand there goes by it
    return page;
}

void ArAccountClient::dealWithData(const QVariant &data)
{
    if (data.canConvert<ArAccountDto>())
        take(data.value<ArAccountDto>());
}

void ArAccountClient::opened()
{
    EventLocator::listen(EventTypes::ARMASTERREFRESH, whileOpen(), [this] { refresh(); });
    EventLocator::listen(EventTypes::ARACCOUNTDTOCHANGE, whileOpen(), [this](const ArAccountDto &account) {
        take(account);
        refresh();
    });
    EventLocator::listen(EventTypes::AR_ACCOUNT_SEL, whileOpen(),
                         [this](const EntryFilter &filter) { selectThose(filter); });
    tabs->open(0);
    list();
    dg->setFocus();
}

// The next time it begins with what is owed.
void ArAccountClient::closed()
{
    allBtnBar->setSelectedIndex(1);
    clear();
    if (form) // nothing is typed there, or the user was asked
        form->show(shown.account);
}

void ArAccountClient::refresh()
{
    if (!shown.account.isNew())
        load(shown.account.id);
}

void ArAccountClient::load(const QString &id)
{
    ArAccountFacade::findArByArid(id, "0",
                                  {whileOpen(), latest([this](const QList<ArAccountDto> &found) {
                                       if (found.isEmpty())
                                           return void(TheAlert::show(Language::text("find_fault_data_exists")));
                                       take(found.first());
                                       list();
                                   })},
                                  {whileOpen(), [](const Fault &) { TheAlert::show(Language::text("query_error")); }});
}

// Nothing that was chosen on another account stays chosen.
void ArAccountClient::take(const ArAccountDto &account)
{
    if (account.id != shown.account.id)
        clear();
    shown.account = account;
    if (form && (!form->isEdited() || form->shown().id != account.id))
        form->show(account);
    head->show(shown);
    head->showLinks(account);
    actions->refresh();
}

void ArAccountClient::list()
{
    const auto view = Show(typeBtnBar->selectedIndex());
    const auto &id = shown.account.id;
    shown.openOnly = view == Entries && allBtnBar->selectedIndex() == 1;
    shown.isListed = false;
    allBtnBar->setVisible(view == Entries);
    latestEntries.forget();
    latestOpen.forget();
    if (std::exchange(listed, view) != view) {
        dg->setRows(QVariantList()); // months are no entries
        dg->setColumns(view == Entries ? entryColumns : view == Months ? monthColumns : detailColumns);
        choose();
    }
    actions->refresh();
    if (id.isEmpty())
        return clear();
    // Whatever is listed, the account owes what is open.
    ArAccountFacade::findArAccountByAccntEffective({}, id, true,
                                                   {whileOpen(), latestOpen([this](const QList<ArAccount> &open) {
                                                        shown.isListed = true;
                                                        fill(open);
                                                    })});
    const auto show = [this](const auto &rows) {
        dg->setRows(rows);
        choose();
    };
    if (view == Months)
        ArAccountFacade::findAccountAnalysisByAccount(id, 12, {whileOpen(), latestEntries(show)});
    else if (view == Details)
        ArAccountFacade::findArAccountByAccnt(id, {whileOpen(), latestEntries(show)});
    else if (!shown.openOnly)
        ArAccountFacade::findArAccountByAccntEffective({}, id, false, {whileOpen(), latestEntries(show)});
}

void ArAccountClient::clear()
{
    dg->setRows(QVariantList());
    fill({});
}

void ArAccountClient::fill(const QList<ArAccount> &open)
{
    shown.entries = open;
    if (shown.openOnly)
        dg->setRows(open);
    choose();
    head->show(shown);
}

void ArAccountClient::choose()
{
    shown.chosen = typeBtnBar->selectedIndex() == Months ? QList<ArAccount>() : dg->selectedItems<ArAccount>();
    showSums();
    actions->refresh();
}

// Of what is selected.
void ArAccountClient::showSums()
{
    const auto sum = ReceivableTotals::of(shown.chosen);
    const auto part = [](const char *caption, Money all, Money writtenOff) {
        return Language::text(caption) + u' ' + all.toString() + '[' + writtenOff.toString() + ']';
    };
    if (typeBtnBar->selectedIndex() != Entries)
        return sums->clear();
    sums->setText(QStringList{QStringLiteral("%1/%2").arg(shown.chosen.size()).arg(dg->rows().size()),
                              part("charge_label", sum.charge, sum.chargeWrittenOff),
                              part("pay_label", sum.pay, sum.payWrittenOff),
                              Language::text("balance") + u' ' + sum.owed.toString()}
                      .join(QStringLiteral("   ")));
}

void ArAccountClient::selectThose(const EntryFilter &filter)
{
    if (!shown.openOnly || shown.entries.isEmpty())
        return;
    QSet<QString> found;
    for (const auto &entry : filter.of(shown.entries))
        found << entry.id.toString();
    dg->selectThose([&](const QVariant &row) { return found.contains(toRecord<ArAccount>(row).id.toString()); });
    choose();
}
