#include "screens/cashier/receivables/ar_account_client.h"

#include "app/records/action_views.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "screens/cashier/receivables/receivable_account_form.h"
#include "screens/cashier/receivables/receivable_account_summary_panel.h"
#include "screens/cashier/receivables/receivable_actions.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/lists/list_view.h"
#include "ui/lists/tabs.h"
#include "ui/theme/label.h"

#include <QLineEdit>

namespace {

GridColumn createReceivableAmountColumn(const char *title, Money (ArAccount::*sum)() const)
{
    return {.title = title, .width = 90, .text = [sum](const QVariant &row) {
                return QVariant::fromValue((toRecord<ArAccount>(row).*sum)());
            }};
}

QVariant auditStatusText(const QVariant &row)
{
    return Language::text(toRecord<ArAccount>(row).isEntryAudited() ? "ar_yishenhe" : "ar_weishenhe");
}

QVariant entryMonthText(const QVariant &row)
{
    const auto month = value(row, "nowDate").toDateTime();
    if (!month.isValid())
        return Language::text("total");
    // The server dates the sum of all earlier months to the year 1991.
    return month.date().year() == 1991 ? Language::text("earlier") : month.toString("yyyy-MM");
}

const QList<GridColumn> receivableEntryColumns{
    {"", "", 34, GridColumn::SelectionCheckBox},
    {"bizDate", "biz_date", 90},
    {"rmno", "room_no", 60},
    {"guestName", "guest_name", 120},
    {"taDescript|taDescriptEn", "descript", 130},
    createReceivableAmountColumn("charge_label", &ArAccount::entryChargeAmount),
    createReceivableAmountColumn("pay_label", &ArAccount::entryPaymentAmount),
    createReceivableAmountColumn("balance", &ArAccount::entryOpenAmount),
    {.title = "sta_gridColumn", .width = 105, .text = auditStatusText},
    {.field = "taRemark", .title = "remark", .width = 120, .text = lineReasonAndRemarkText}};
const QList<GridColumn> detailedEntryColumns{
    {"number", "account_num_gridColumn", 60},
    {"genDate", "ar_posted_at", 125, GridColumn::Text, DateUtils::dateAndTimeMask},
    {"createDatetime", "ar_entered_at", 125, GridColumn::Text, DateUtils::dateAndTimeMask},
    {"createUser", "user", 70},
    {"cashier", "cashier", 50},
    {"taNo", "taNo", 90},
    {"guestName", "guest_name", 110},
    {"taDescript|taDescriptEn", "descript", 120},
    createReceivableAmountColumn("charge_label", &ArAccount::entryChargeAmount),
    createReceivableAmountColumn("pay_label", &ArAccount::entryPaymentAmount),
    createReceivableAmountColumn("balance", &ArAccount::entryOpenAmount)};
const QList<GridColumn> monthlyTotalColumns{{.title = "month", .width = 120, .text = entryMonthText},
                                            createAmountColumn("charge", "charge_label", 120),
                                            createAmountColumn("pay", "pay_label", 120),
                                            createAmountColumn("balance", "ar_owed", 120)};

} // namespace

ArAccountClient::ArAccountClient()
    : accountSummary(new ReceivableAccountSummaryPanel)
    , tabs(new Tabs({{"ar_step6_title", [this] { return createEntriesPage(); }},
                     {"ar_step1_title", [this] { return createAccountFormPage(); }}}))
    , allBtnBar(new SingleChoiceButtonBar({"arr_all_eff"}, 90))
    , typeBtnBar(new SingleChoiceButtonBar({"ar_entries", "ar_by_month", "acc_over_detail_arr[2]"}, 100))
    , dg(new Grid)
    , selectedEntryTotalsLabel(new ElidedLabel)
    , actions(new ContextActionList<ShownReceivable>(this, receivableActions(), [this] { return displayedAccount; }))
{
    setRefreshButtonEnabled(true);
    allBtnBar->setSelectedIndex(OpenEntries);
    typeBtnBar->setSelectedIndex(Entries);
    connect(accountSummary, &ReceivableAccountSummaryPanel::linkedAccountSelected, this, [this](const QString &id) {
        UnsavedChanges::confirmLeave(this, {this, [=, this] { loadAccount(id); }});
    });
    connect(accountSummary, &ReceivableAccountSummaryPanel::closePressed, this, [this] {
        UnsavedChanges::confirmLeave(this, {this, [this] { container()->pop(); }});
    });
    connect(allBtnBar, &SingleChoiceButtonBar::changedByUser, this, [this] { loadEntries(); });
    connect(typeBtnBar, &SingleChoiceButtonBar::changedByUser, this, [this] { loadEntries(); });
    connect(dg, &Grid::rowSelectionChanged, this, &ArAccountClient::handleEntrySelectionChange);
    connect(actions, &ActionList::actionFinished, this, [this] {
        refresh();
        OCContainer::focusAfterAction(dg); // a late key press must not run an action
    });
    auto *viewButtons = new QWidget;
    Row{noMargin, typeBtnBar, allBtnBar, {selectedEntryTotalsLabel, 1}}.attachTo(viewButtons);
    auto sizePolicy = viewButtons->sizePolicy();
    sizePolicy.setRetainSizeWhenHidden(true);
    viewButtons->setSizePolicy(sizePolicy);
    selectedEntryTotalsLabel->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(tabs, &Tabs::opened, viewButtons, [viewButtons](int tab) { viewButtons->setVisible(tab == 0); });
    Column{accountSummary, Row{noMargin, tabs->buttons, {viewButtons, 1}}, {tabs, 1}}.attachTo(this);
}

QWidget *ArAccountClient::createEntriesPage()
{
    auto *page = new OCContainer;
    connect(dg, &Grid::rowActivated, this, [this](const QVariant &row) {
        // The selection may have changed since the user pressed Enter.
        if (!displayedAccount.onlyOpenEntries || displayedAccount.selectedEntries.size() != 1)
            return;
        auto entry = toRecord<ArAccount>(row);
        const auto originalRemark = LineRemark::parse(entry.taRemark);
        entry.taRemark = originalRemark.maskedText();
        (new FormDialog("remark", entry, {{"taRemark", "remark", new QLineEdit}},
                        [originalRemark](const ArAccount &typed, const CompletionHandler &saved) {
                            ArAccountFacade::updateArAccountTa(typed.id.toString(), UserManager::getUserCode(),
                                                               originalRemark.fullTextAfterEdit(typed.taRemark), saved);
                        }))
            ->open(CompletionHandler(
                this, [this] { loadEntries(); }, [this](const Fault &) { loadEntries(); }));
    });
    Column{noMargin, {dg, 1}, new ActionBar(actions, 5)}.attachTo(page);
    return page;
}

QWidget *ArAccountClient::createAccountFormPage()
{
    auto *page = new OCContainer;
    accountForm = new ReceivableAccountForm(page, {});
    connect(accountForm, &ActionList::actionFinished, this, &ArAccountClient::refresh);
    Column{noMargin, {accountForm->page(3), 1}}.attachTo(page);
    accountForm->show(displayedAccount.account); // shows only the fields that apply to this account
    return page;
}

void ArAccountClient::dealWithData(const QVariant &data)
{
    if (data.canConvert<ArAccountDto>())
        setAccount(data.value<ArAccountDto>());
}

void ArAccountClient::opened()
{
    EventLocator::listen(EventTypes::ARMASTERREFRESH, contextWhileOpen(), [this] { refresh(); });
    EventLocator::listen(EventTypes::ARACCOUNTDTOCHANGE, contextWhileOpen(), [this](const ArAccountDto &account) {
        setAccount(account);
        refresh();
    });
    EventLocator::listen(EventTypes::SELECT_AR_ENTRIES, contextWhileOpen(),
                         [this](const ReceivableEntryFilter &filter) { selectEntriesByFilter(filter); });
    tabs->open(0);
    loadEntries();
    dg->setFocus();
}

// Resets the screen. The next time, it lists only the unsettled entries.
void ArAccountClient::closed()
{
    allBtnBar->setSelectedIndex(OpenEntries);
    clearEntries();
    if (accountForm) // the user has already agreed to discard any edits
        accountForm->show(displayedAccount.account);
}

void ArAccountClient::refresh()
{
    if (!displayedAccount.account.isNew())
        loadAccount(displayedAccount.account.id);
}

void ArAccountClient::loadAccount(const QString &id)
{
    ArAccountFacade::findArByArid(
        id, ArAccountFacade::noLink,
        {contextWhileOpen(), latestAccountRequest([this](const QList<ArAccountDto> &found) {
             if (found.isEmpty()) {
                 TheAlert::show(Language::text("find_fault_data_exists"));
                 return;
             }
             setAccount(found.first());
             loadEntries();
         })},
        {contextWhileOpen(), [](const Fault &) { TheAlert::show(Language::text("query_error")); }});
}

// Shows another account, or new data of the same account. Another account also clears the entries.
void ArAccountClient::setAccount(const ArAccountDto &account)
{
    if (account.id != displayedAccount.account.id)
        clearEntries();
    displayedAccount.account = account;
    if (accountForm && (!accountForm->isEditing() || accountForm->shownRecord().id != account.id))
        accountForm->show(account);
    accountSummary->showAccount(displayedAccount);
    accountSummary->fetchLinkedAccounts(account);
    actions->refresh();
}

void ArAccountClient::loadEntries()
{
    const auto selectedView = EntryView(typeBtnBar->selectedIndex());
    const auto &id = displayedAccount.account.id;
    displayedAccount.onlyOpenEntries = selectedView == Entries && allBtnBar->selectedIndex() == OpenEntries;
    displayedAccount.areEntriesLoaded = false;
    allBtnBar->setVisible(selectedView == Entries);
    latestEntriesRequest.discardPending();
    latestOpenEntriesRequest.discardPending();
    if (currentEntryView != selectedView) {
        currentEntryView = selectedView;
        dg->setRows(QVariantList()); // the previous rows don't fit the new columns
        if (selectedView == Entries)
            dg->setColumns(receivableEntryColumns);
        else
            dg->setColumns(selectedView == MonthlyTotals ? monthlyTotalColumns : detailedEntryColumns);
        handleEntrySelectionChange();
    }
    actions->refresh();
    if (id.isEmpty())
        return clearEntries();
    const bool openOnly = true;
    // The summary and the actions need the open entries, even if the list shows others.
    ArAccountFacade::findArAccountByAccntEffective(
        id, openOnly, {contextWhileOpen(), latestOpenEntriesRequest([this](const QList<ArAccount> &openEntries) {
                           displayedAccount.areEntriesLoaded = true;
                           showOpenEntries(openEntries);
                       })});
    const auto showRows = [this](const auto &rows) {
        dg->setRows(rows);
        handleEntrySelectionChange();
    };
    if (selectedView == MonthlyTotals)
        ArAccountFacade::findAccountAnalysisByAccount(id, 12, {contextWhileOpen(), latestEntriesRequest(showRows)});
    else if (selectedView == DetailedEntries)
        ArAccountFacade::findArAccountByAccnt(id, {contextWhileOpen(), latestEntriesRequest(showRows)});
    else if (!displayedAccount.onlyOpenEntries)
        ArAccountFacade::findArAccountByAccntEffective(id, !openOnly,
                                                       {contextWhileOpen(), latestEntriesRequest(showRows)});
}

void ArAccountClient::clearEntries()
{
    dg->setRows(QVariantList());
    showOpenEntries({});
}

void ArAccountClient::showOpenEntries(const QList<ArAccount> &openEntries)
{
    displayedAccount.entries = openEntries;
    if (displayedAccount.onlyOpenEntries)
        dg->setRows(openEntries);
    handleEntrySelectionChange();
    accountSummary->showAccount(displayedAccount);
}

void ArAccountClient::handleEntrySelectionChange()
{
    displayedAccount.selectedEntries =
        typeBtnBar->selectedIndex() == MonthlyTotals ? QList<ArAccount>() : dg->selectedItems<ArAccount>();
    showSelectedEntryTotals();
    actions->refresh();
}

void ArAccountClient::showSelectedEntryTotals()
{
    const auto totals = ReceivableTotals::sumOfEntries(displayedAccount.selectedEntries);
    const auto formatTotalWithWrittenOff = [](const char *caption, Money total, Money writtenOff) {
        return Language::text(caption) + u' ' + total.toString() + '[' + writtenOff.toString() + ']';
    };
    if (typeBtnBar->selectedIndex() != Entries)
        return selectedEntryTotalsLabel->clear();
    selectedEntryTotalsLabel->setText(
        QStringList{QStringLiteral("%1/%2").arg(displayedAccount.selectedEntries.size()).arg(dg->rows().size()),
                    formatTotalWithWrittenOff("charge_label", totals.charge, totals.matchedChargeAmount),
                    formatTotalWithWrittenOff("pay_label", totals.pay, totals.matchedPaymentAmount),
                    Language::text("balance") + u' ' + totals.openAmount.toString()}
            .join(QStringLiteral("   ")));
}

void ArAccountClient::selectEntriesByFilter(const ReceivableEntryFilter &filter)
{
    if (!displayedAccount.onlyOpenEntries || displayedAccount.entries.isEmpty())
        return;
    QSet<QString> matchingIds;
    for (const auto &entry : filter.filterEntries(displayedAccount.entries))
        matchingIds << entry.id.toString();
    dg->selectMatchingRows(
        [&](const QVariant &row) { return matchingIds.contains(toRecord<ArAccount>(row).id.toString()); });
    handleEntrySelectionChange();
}
