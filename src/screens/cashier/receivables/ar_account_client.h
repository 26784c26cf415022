#pragma once

#include "app/window/module_area.h"
#include "hotel/receivable/shown_receivable.h"

class ReceivableAccountForm;
class ReceivableAccountSummaryPanel;
class ActionList;
class SingleChoiceButtonBar;
class ElidedLabel;
class Grid;
class Tabs;

// Shows a receivable account, such as the debts of a company, with its entries, its actions and a form for the
// account's data. If the screen is opened without an account, it shows the previous one. HistroyClient is the base
// class of all screens.
class ArAccountClient : public HistroyClient
{
    Q_OBJECT

public:
    ArAccountClient();
    void dealWithData(const QVariant &data) override;
    void opened() override;
    void closed() override;
    void refresh() override;
    void showOpenEntries(const QList<ArAccount> &openEntries); // public for the benchmark of receivables

private:
    enum Tab { EntriesTab, AccountFormTab };
    enum EntryView { Nothing = -1, Entries, MonthlyTotals, DetailedEntries }; // Nothing: before the first load
    enum EntryFilter { AllEntries, OpenEntries };
    void createLayout();
    QWidget *createEntriesPage();
    QWidget *createAccountFormPage();
    void showAccount(const ArAccountDto &account);
    void loadAccount(const QString &id);
    void handleFoundAccount(const QList<ArAccountDto> &found); // with one account, or empty
    void loadEntries();
    void showColumns(EntryView view);
    void fetchOpenEntries();
    void fetchShownRows(EntryView view);
    void clearEntries();
    void openRemarkForm(const QVariant &entryRow);
    void handleEntrySelectionChange();
    void showSelectedEntryTotals();
    void selectEntriesByFilter(const ReceivableEntryFilter &filter);

    ShownReceivable displayedAccount;
    EntryView currentEntryView = Nothing;
    ReceivableAccountSummaryPanel *accountSummary;
    Tabs *tabs;
    ReceivableAccountForm *accountForm = nullptr; // created when its tab is opened
    SingleChoiceButtonBar *allBtnBar;             // "All" or "Open", see EntryFilter
    SingleChoiceButtonBar *typeBtnBar;            // selects an EntryView
    Grid *dg;                                     // the entries or the monthly totals
    ElidedLabel *selectedEntryTotalsLabel;
    ActionList *actions;
    StaleReplyFilter latestAccountRequest, latestShownRowsRequest, latestOpenEntriesRequest;
};
