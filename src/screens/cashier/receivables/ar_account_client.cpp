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
#include "screens/stay/folio/account_remark.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/lists/list_view.h"
#include "ui/lists/tabs.h"
#include "ui/theme/label.h"

#include <QLineEdit>

namespace {

// Values of the last argument of findArAccountByAccntEffective().
constexpr bool onlyOpenOnes = true, openAndSettledOnes = false;
constexpr int shownMonthCount = 12;

GridColumn createReceivableAmountColumn(const char *title, Money (ArAccount::*calculateAmount)() const)
{
    return {.title = title, .width = 90, .text = [calculateAmount](const QVariant &row) {
                const auto entry = toRecord<ArAccount>(row);
                return QVariant::fromValue((entry.*calculateAmount)());
            }};
}

QVariant auditStatusText(const QVariant &row)
{
    constexpr auto approvedText = "ar_yishenhe", notApprovedText = "ar_weishenhe";
    return Language::text(toRecord<ArAccount>(row).isEntryAudited() ? approvedText : notApprovedText);
}

QVariant entryMonthText(const QVariant &row)
{
    const auto month = value(row, "nowDate").toDateTime();
    if (!month.isValid())
        return Language::text("total");
    const bool isSumOfEarlierMonths = month.date().year() == 1991; // the year that the server gives this sum
    return isSumOfEarlierMonths ? Language::text("earlier") : month.toString("yyyy-MM");
}

const QList<GridColumn> receivableEntryColumns{
    {"", "", 34, GridColumn::SelectionCheckBox}, // a column without a field or title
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
    // The time of the posting, such as the check-out, and the time at which the server has saved the entry.
    {"genDate", "ar_posted_at", 125, GridColumn::Text, DateUtils::dateAndTimeMask},
    {"createDatetime", "ar_entered_at", 125, GridColumn::Text, DateUtils::dateAndTimeMask},
    {"createUser", "user", 70},
    {"cashier", "cashier" /* "Shift" */, 50},
    {"taNo", "taNo" /* "Voucher no." */, 90},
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
    , tabs(new Tabs({{"ar_step6_title" /* "Folio" */, [this] { return createEntriesPage(); }},
                     {"ar_step1_title" /* "Basic info" */, [this] { return createAccountFormPage(); }}}))
    , allBtnBar(new SingleChoiceButtonBar({"arr_all_eff"}, 90)) // this key contains two texts: "All" and "Open"
    , typeBtnBar(new SingleChoiceButtonBar({"ar_entries", "ar_by_month", "acc_over_detail_arr[2]" /* "Detail" */}, 100))
    , dg(new Grid) // the entries or the monthly totals
    , selectedEntryTotalsLabel(new ElidedLabel)
    , actions(new ContextActionList<ShownReceivable>(this, receivableActions(), [this] { return displayedAccount; }))
{
    setRefreshButtonEnabled(true);
    allBtnBar->setSelectedIndex(OpenEntries);
    typeBtnBar->setSelectedIndex(Entries);
    const auto openLinkedAccount = [this](const QString &id) {
        UnsavedChanges::confirmLeave(this, {this, [=, this] { loadAccount(id); }});
    };
    const auto closeScreen = [this] { UnsavedChanges::confirmLeave(this, {this, [this] { container()->pop(); }}); };
    connect(accountSummary, &ReceivableAccountSummaryPanel::linkedAccountSelected, this, openLinkedAccount);
    connect(accountSummary, &ReceivableAccountSummaryPanel::closePressed, this, closeScreen);
    connect(allBtnBar, &SingleChoiceButtonBar::changedByUser, this, &ArAccountClient::loadEntries);
    connect(typeBtnBar, &SingleChoiceButtonBar::changedByUser, this, &ArAccountClient::loadEntries);
    connect(dg, &Grid::rowSelectionChanged, this, &ArAccountClient::handleEntrySelectionChange);
    connect(actions, &ActionList::actionFinished, this, [this] {
        refresh();
        OCContainer::focusAfterAction(dg); // not a button, because a late key press would run its action
    });
    createLayout();
}

void ArAccountClient::createLayout()
{
    auto *viewButtons = new QWidget;
    Row{noMargin, typeBtnBar, allBtnBar, {selectedEntryTotalsLabel, 1}}.attachTo(viewButtons);
    auto sizePolicy = viewButtons->sizePolicy();
    sizePolicy.setRetainSizeWhenHidden(true); // so that the buttons of the tabs, to the left, don't move
    viewButtons->setSizePolicy(sizePolicy);
    selectedEntryTotalsLabel->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(tabs, &Tabs::opened, viewButtons, [viewButtons](int tab) { viewButtons->setVisible(tab == EntriesTab); });
    Column{accountSummary, Row{noMargin, tabs->buttons, {viewButtons, 1}}, {tabs, 1}}.attachTo(this);
}

QWidget *ArAccountClient::createEntriesPage()
{
    constexpr int actionsPerRow = 5;
    auto *page = new OCContainer;
    connect(dg, &Grid::rowActivated, this, &ArAccountClient::openRemarkForm);
    Column{noMargin, {dg, 1}, new ActionBar(actions, actionsPerRow)}.attachTo(page);
    return page;
}

QWidget *ArAccountClient::createAccountFormPage()
{
    auto *page = new OCContainer;
    const QList<Action<ArAccountDto>> noAdditionalActions;
    accountForm = new ReceivableAccountForm(page, noAdditionalActions);
    connect(accountForm, &ActionList::actionFinished, this, &ArAccountClient::refresh);
    Column{noMargin, {accountForm->page(ThreeFieldsPerLine), 1}}.attachTo(page);
    accountForm->show(displayedAccount.account); // also hides the fields that don't apply to this account
    return page;
}

void ArAccountClient::dealWithData(const QVariant &data)
{
    if (data.canConvert<ArAccountDto>())
        showAccount(data.value<ArAccountDto>());
}

void ArAccountClient::opened()
{
    // Windows of this screen and background requests send this event when they have changed the account.
    EventLocator::listen(EventTypes::ARMASTERREFRESH, contextWhileOpen(), [this] { refresh(); });
    EventLocator::listen(EventTypes::ARACCOUNTDTOCHANGE, contextWhileOpen(), [this](const ArAccountDto &account) {
        showAccount(account);
        refresh(); // also loads the entries
    });
    EventLocator::listen(EventTypes::SELECT_AR_ENTRIES, contextWhileOpen(),
                         [this](const ReceivableEntryFilter &filter) { selectEntriesByFilter(filter); });
    tabs->open(EntriesTab);
    loadEntries();
    dg->setFocus();
}

// Resets the screen. The next time, it lists only the unsettled entries.
void ArAccountClient::closed()
{
    allBtnBar->setSelectedIndex(OpenEntries);
    clearEntries();
    if (accountForm)
        accountForm->show(displayedAccount.account); // discards edits; the user has already agreed to that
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
        {contextWhileOpen(),
         latestAccountRequest([this](const QList<ArAccountDto> &found) { handleFoundAccount(found); })},
        {contextWhileOpen(), [](const Fault &) { TheAlert::show(Language::text("query_error")); }});
}

void ArAccountClient::handleFoundAccount(const QList<ArAccountDto> &found)
{
    if (found.isEmpty()) {
        TheAlert::show(Language::text("find_fault_data_exists"));
        return;
    }
    showAccount(found.first());
    loadEntries();
}

// Shows another account, or new data of the same account. For another account, also clears the entries.
void ArAccountClient::showAccount(const ArAccountDto &account)
{
    if (account.id != displayedAccount.account.id)
        clearEntries();
    displayedAccount.account = account;
    const bool isAccountBeingEdited =
        accountForm && accountForm->isEditing() && accountForm->shownRecord().id == account.id;
    if (accountForm && !isAccountBeingEdited)
        accountForm->show(account);
    accountSummary->showAccount(displayedAccount);
    accountSummary->fetchLinkedAccounts(account);
    actions->refresh();
}

void ArAccountClient::loadEntries()
{
    const auto selectedView = EntryView(typeBtnBar->selectedIndex());
    displayedAccount.onlyOpenEntries = selectedView == Entries && allBtnBar->selectedIndex() == OpenEntries;
    displayedAccount.areEntriesLoaded = false;
    allBtnBar->setVisible(selectedView == Entries);
    // Pending replies can be for another view or account.
    latestShownRowsRequest.discardPending();
    latestOpenEntriesRequest.discardPending();
    if (currentEntryView != selectedView)
        showColumns(selectedView);
    actions->refresh();
    if (displayedAccount.account.isNew()) {
        clearEntries();
        return;
    }
    // The summary and the actions need the open entries, even if the list shows others.
    fetchOpenEntries();
    if (!displayedAccount.onlyOpenEntries)
        fetchShownRows(selectedView);
}

void ArAccountClient::showColumns(EntryView view)
{
    currentEntryView = view;
    dg->setRows(QVariantList()); // the previous rows don't fit the new columns
    if (view == Entries)
        dg->setColumns(receivableEntryColumns);
    else
        dg->setColumns(view == MonthlyTotals ? monthlyTotalColumns : detailedEntryColumns);
    handleEntrySelectionChange();
}

void ArAccountClient::fetchOpenEntries()
{
    const auto showLoadedEntries = [this](const QList<ArAccount> &openEntries) {
        displayedAccount.areEntriesLoaded = true;
        showOpenEntries(openEntries);
    };
    ArAccountFacade::findArAccountByAccntEffective(displayedAccount.account.id, onlyOpenOnes,
                                                   {contextWhileOpen(), latestOpenEntriesRequest(showLoadedEntries)});
}

void ArAccountClient::fetchShownRows(EntryView view)
{
    const auto &id = displayedAccount.account.id;
    const auto showRows = [this](const auto &rows) {
        dg->setRows(rows);
        handleEntrySelectionChange();
    };
    if (view == MonthlyTotals)
        ArAccountFacade::findAccountAnalysisByAccount(id, shownMonthCount,
                                                      {contextWhileOpen(), latestShownRowsRequest(showRows)});
    else if (view == DetailedEntries)
        ArAccountFacade::findArAccountByAccnt(id, {contextWhileOpen(), latestShownRowsRequest(showRows)});
    else
        ArAccountFacade::findArAccountByAccntEffective(id, openAndSettledOnes,
                                                       {contextWhileOpen(), latestShownRowsRequest(showRows)});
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
        currentEntryView == MonthlyTotals ? QList<ArAccount>() : dg->selectedItems<ArAccount>();
    showSelectedEntryTotals();
    actions->refresh();
}

void ArAccountClient::showSelectedEntryTotals()
{
    if (currentEntryView != Entries) {
        selectedEntryTotalsLabel->clear();
        return;
    }
    // For example "Charge 500.00[200.00]", if payments were already assigned to 200 of it.
    const auto formatTotalAndMatchedPart = [](const char *caption, Money total, Money matchedPart) {
        return Language::text(caption) + u' ' + total.toString() + '[' + matchedPart.toString() + ']';
    };
    const auto selectedAndShownCount =
        QStringLiteral("%1/%2").arg(displayedAccount.selectedEntries.size()).arg(dg->rows().size());
    const auto totals = ReceivableTotals::sumOfEntries(displayedAccount.selectedEntries);
    const QStringList texts{selectedAndShownCount,
                            formatTotalAndMatchedPart("charge_label", totals.charge, totals.matchedChargeAmount),
                            formatTotalAndMatchedPart("pay_label", totals.pay, totals.matchedPaymentAmount),
                            Language::text("balance") + u' ' + totals.openAmount.toString()};
    selectedEntryTotalsLabel->setText(texts.join(QStringLiteral("   ")));
}

void ArAccountClient::openRemarkForm(const QVariant &entryRow)
{
    // Remarks can't be changed while the list also contains settled entries.
    const bool isSingleOpenEntrySelected =
        displayedAccount.onlyOpenEntries && displayedAccount.selectedEntries.size() == 1;
    if (!isSingleOpenEntrySelected)
        return;
    const auto fetchOpenEntriesOfAccount = [](const ArAccount &entry, const ListCallback &rows) {
        ArAccountFacade::findArAccountByAccntEffective(entry.accnt, onlyOpenOnes, rows);
    };
    const auto saveRemark = [](const ArAccount &entry, const QString &remark, const auto &saved) {
        ArAccountFacade::updateArAccountTa(entry.id.toString(), UserManager::getUserCode(), remark, saved);
    };
    auto remarkStore = createMaskedRemarkStore<ArAccount>(
        createFetchRecordFromListFunction<ArAccount>(fetchOpenEntriesOfAccount), saveRemark);
    remarkStore.deletedRecordError = "settle_lines_gone"; // entries aren't deleted, but settled or transferred
    auto *dialog = new FormDialog("remark", withMaskedRemark(toRecord<ArAccount>(entryRow)),
                                  {{"taRemark", "remark", new QLineEdit}}, remarkStore);
    const auto reloadEntries = [this] { loadEntries(); };
    // Called if the user closes the form after a failed save. The entry may have been changed after all.
    const auto reloadAfterFailure = [this](const Fault &) { loadEntries(); };
    dialog->open(CompletionHandler(this, reloadEntries, reloadAfterFailure));
}

void ArAccountClient::selectEntriesByFilter(const ReceivableEntryFilter &filter)
{
    if (!displayedAccount.onlyOpenEntries || displayedAccount.entries.isEmpty())
        return;
    QSet<QString> matchingIds;
    for (const auto &entry : filter.filterEntries(displayedAccount.entries))
        matchingIds << entry.id.toString();
    const auto isMatchingEntry = [&](const QVariant &row) {
        return matchingIds.contains(toRecord<ArAccount>(row).id.toString());
    };
    dg->selectMatchingRows(isMatchingEntry);
    handleEntrySelectionChange();
}
