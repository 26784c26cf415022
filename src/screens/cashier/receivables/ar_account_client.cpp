#include "screens/cashier/receivables/ar_account_client.h"

#include "app/records/action_views.h"
#include "base/text/language.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "screens/cashier/receivables/account_form.h"
#include "screens/cashier/receivables/account_summary.h"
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

QVariant auditStatusText(const QVariant &row)
{
    return Language::text(toRecord<ArAccount>(row).isAudited() ? "ar_yishenhe" : "ar_weishenhe");
}

QVariant monthText(const QVariant &row)
{
    const auto month = value(row, "nowDate").toDateTime();
    // The server dates the sum of all earlier months to the year 1991.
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
                                     sumColumn("balance", &ArAccount::openAmount),
                                     {.title = "sta_gridColumn", .width = 105, .text = auditStatusText},
                                     {.field = "taRemark", .title = "remark", .width = 120, .text = displayRemark}};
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
                                      sumColumn("balance", &ArAccount::openAmount)};
const QList<GridColumn> monthColumns{{.title = "month", .width = 120, .text = monthText},
                                     amountColumn("charge", "charge_label", 120),
                                     amountColumn("pay", "pay_label", 120),
                                     amountColumn("balance", "ar_owed", 120)};

} // namespace

ArAccountClient::ArAccountClient()
    : summary(new AccountSummary)
    , tabs(new Tabs({{"ar_step6_title", [this] { return createEntriesPage(); }},
                     {"ar_step1_title", [this] { return createRecordPage(); }}}))
    , allBtnBar(new ButtonBar({"arr_all_eff"}, 90))
    , typeBtnBar(new ButtonBar({"ar_entries", "ar_by_month", "acc_over_detail_arr[2]"}, 100))
    , dg(new Grid)
    , sums(new ElidedLabel)
    , actions(new Actions<ReceivableView>(this, receivableActions(), [this] { return accountView; }))
{
    setRefreshEnable(true);
    allBtnBar->setSelectedIndex(1);
    typeBtnBar->setSelectedIndex(Entries);
    connect(summary, &AccountSummary::linkedAccountSelected, this, [this](const QString &id) {
        UnsavedChanges::confirmLeave(this, {this, [=, this] { loadAccount(id); }});
    });
    connect(summary, &AccountSummary::closePressed, this, [this] {
        UnsavedChanges::confirmLeave(this, {this, [this] { container()->pop(); }});
    });
    connect(allBtnBar, &ButtonBar::changed, this, [this] { loadEntries(); });
    connect(typeBtnBar, &ButtonBar::changed, this, [this] { loadEntries(); });
    connect(dg, &Grid::rowsSelected, this, &ArAccountClient::updateSelection);
    connect(actions, &ActionList::done, this, [this] {
        refresh();
        OCContainer::containerOf(dg)->focusIgnoringEnter(dg); // a late key press must not run an action
    });
    auto *viewButtons = new QWidget;
    Row{noMargin, typeBtnBar, allBtnBar, {sums, 1}}.attachTo(viewButtons);
    auto sizePolicy = viewButtons->sizePolicy();
    sizePolicy.setRetainSizeWhenHidden(true);
    viewButtons->setSizePolicy(sizePolicy);
    sums->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(tabs, &Tabs::opened, viewButtons, [viewButtons](int tab) { viewButtons->setVisible(tab == 0); });
    Column{summary, Row{noMargin, tabs->buttons, {viewButtons, 1}}, {tabs, 1}}.attachTo(this);
}

QWidget *ArAccountClient::createEntriesPage()
{
    auto *page = new OCContainer;
    connect(dg, &Grid::picked, this, [this](const QVariant &row) {
        // The selection may have changed since the user pressed Enter.
        if (!accountView.onlyOpenEntries || accountView.selectedEntries.size() != 1)
            return;
        auto entry = toRecord<ArAccount>(row);
        const auto originalRemark = LineRemark::of(entry.taRemark);
        entry.taRemark = originalRemark.maskedText();
        (new FormDialog("remark", entry, {{"taRemark", "remark", new QLineEdit}},
                        [originalRemark](const ArAccount &typed, const CompletionHandler &saved) {
                            ArAccountFacade::updateArAccountTa(typed.id.toString(), UserManager::getUserCode(),
                                                               originalRemark.withEditedText(typed.taRemark), saved);
                        }))
            ->open(CompletionHandler(
                this, [this] { loadEntries(); }, [this](const Fault &) { loadEntries(); }));
    });
    Column{noMargin, {dg, 1}, new ActionBar(actions, 5)}.attachTo(page);
    return page;
}

QWidget *ArAccountClient::createRecordPage()
{
    auto *page = new OCContainer;
    form = new AccountForm(page, {});
    connect(form, &ActionList::done, this, &ArAccountClient::refresh);
    Column{noMargin, {form->page(3), 1}}.attachTo(page);
    form->show(accountView.account); // shows only the fields that apply to this account
    return page;
}

void ArAccountClient::dealWithData(const QVariant &data)
{
    if (data.canConvert<ArAccountDto>())
        setAccount(data.value<ArAccountDto>());
}

void ArAccountClient::opened()
{
    EventLocator::listen(EventTypes::ARMASTERREFRESH, openContext(), [this] { refresh(); });
    EventLocator::listen(EventTypes::ARACCOUNTDTOCHANGE, openContext(), [this](const ArAccountDto &account) {
        setAccount(account);
        refresh();
    });
    EventLocator::listen(EventTypes::AR_ACCOUNT_SEL, openContext(),
                         [this](const EntryFilter &filter) { selectMatching(filter); });
    tabs->open(0);
    loadEntries();
    dg->setFocus();
}

// Resets the screen, so that it opens with the open entries the next time.
void ArAccountClient::closed()
{
    allBtnBar->setSelectedIndex(1);
    clear();
    if (form) // the user has already agreed to discard any edits
        form->show(accountView.account);
}

void ArAccountClient::refresh()
{
    if (!accountView.account.isNew())
        loadAccount(accountView.account.id);
}

void ArAccountClient::loadAccount(const QString &id)
{
    ArAccountFacade::findArByArid(
        id, "0", {openContext(), latestAccount([this](const QList<ArAccountDto> &found) {
                      if (found.isEmpty())
                          return void(TheAlert::show(Language::text("find_fault_data_exists")));
                      setAccount(found.first());
                      loadEntries();
                  })},
        {openContext(), [](const Fault &) { TheAlert::show(Language::text("query_error")); }});
}

// Shows another account, or new data of the same account. Another account also clears the entries.
void ArAccountClient::setAccount(const ArAccountDto &account)
{
    if (account.id != accountView.account.id)
        clear();
    accountView.account = account;
    if (form && (!form->isEdited() || form->shownRecord().id != account.id))
        form->show(account);
    summary->showAccount(accountView);
    summary->showLinkedAccounts(account);
    actions->refresh();
}

void ArAccountClient::loadEntries()
{
    const auto view = EntryView(typeBtnBar->selectedIndex());
    const auto &id = accountView.account.id;
    accountView.onlyOpenEntries = view == Entries && allBtnBar->selectedIndex() == 1;
    accountView.isLoaded = false;
    allBtnBar->setVisible(view == Entries);
    latestEntries.discardPending();
    latestOpenEntries.discardPending();
    if (std::exchange(listedView, view) != view) {
        dg->setRows(QVariantList()); // the previous rows don't fit the new columns
        dg->setColumns(view == Entries ? entryColumns : view == Months ? monthColumns : detailColumns);
        updateSelection();
    }
    actions->refresh();
    if (id.isEmpty())
        return clear();
    // The summary and the actions need the open entries, even if the list shows others.
    ArAccountFacade::findArAccountByAccntEffective(
        {}, id, true, {openContext(), latestOpenEntries([this](const QList<ArAccount> &openEntries) {
                           accountView.isLoaded = true;
                           setOpenEntries(openEntries);
                       })});
    const auto show = [this](const auto &rows) {
        dg->setRows(rows);
        updateSelection();
    };
    if (view == Months)
        ArAccountFacade::findAccountAnalysisByAccount(id, 12, {openContext(), latestEntries(show)});
    else if (view == Details)
        ArAccountFacade::findArAccountByAccnt(id, {openContext(), latestEntries(show)});
    else if (!accountView.onlyOpenEntries)
        ArAccountFacade::findArAccountByAccntEffective({}, id, false, {openContext(), latestEntries(show)});
}

void ArAccountClient::clear()
{
    dg->setRows(QVariantList());
    setOpenEntries({});
}

void ArAccountClient::setOpenEntries(const QList<ArAccount> &openEntries)
{
    accountView.entries = openEntries;
    if (accountView.onlyOpenEntries)
        dg->setRows(openEntries);
    updateSelection();
    summary->showAccount(accountView);
}

void ArAccountClient::updateSelection()
{
    accountView.selectedEntries =
        typeBtnBar->selectedIndex() == Months ? QList<ArAccount>() : dg->selectedItems<ArAccount>();
    showSelectionTotals();
    actions->refresh();
}

void ArAccountClient::showSelectionTotals()
{
    const auto totals = ReceivableTotals::of(accountView.selectedEntries);
    const auto formatTotal = [](const char *caption, Money total, Money writtenOff) {
        return Language::text(caption) + u' ' + total.toString() + '[' + writtenOff.toString() + ']';
    };
    if (typeBtnBar->selectedIndex() != Entries)
        return sums->clear();
    sums->setText(QStringList{QStringLiteral("%1/%2").arg(accountView.selectedEntries.size()).arg(dg->rows().size()),
                              formatTotal("charge_label", totals.charge, totals.chargeWrittenOff),
                              formatTotal("pay_label", totals.pay, totals.payWrittenOff),
                              Language::text("balance") + u' ' + totals.openAmount.toString()}
                      .join(QStringLiteral("   ")));
}

void ArAccountClient::selectMatching(const EntryFilter &filter)
{
    if (!accountView.onlyOpenEntries || accountView.entries.isEmpty())
        return;
    QSet<QString> matchingIds;
    for (const auto &entry : filter.apply(accountView.entries))
        matchingIds << entry.id.toString();
    dg->selectWhere([&](const QVariant &row) { return matchingIds.contains(toRecord<ArAccount>(row).id.toString()); });
    updateSelection();
}
