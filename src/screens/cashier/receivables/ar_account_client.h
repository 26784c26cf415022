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
// account's data. If the screen is opened without an account, it shows the previous one.
class ArAccountClient : public HistroyClient
{
    Q_OBJECT

public:
    ArAccountClient();
    void dealWithData(const QVariant &data) override;
    void opened() override;
    void closed() override;
    void refresh() override;
    void showOpenEntries(const QList<ArAccount> &openEntries);

private:
    enum EntryView { Nothing = -1, Entries, MonthlyTotals, DetailedEntries }; // selected with `typeBtnBar`
    enum EntryFilter { AllEntries, OpenEntries };                             // selected with `allBtnBar`
    QWidget *createEntriesPage();
    QWidget *createAccountFormPage();
    void setAccount(const ArAccountDto &account);
    void loadAccount(const QString &id);
    void loadEntries();
    void clearEntries();
    void handleEntrySelectionChange();
    void showSelectedEntryTotals();
    void selectEntriesByFilter(const ReceivableEntryFilter &filter);

    ShownReceivable displayedAccount;
    EntryView currentEntryView = Nothing;
    ReceivableAccountSummaryPanel *accountSummary;
    Tabs *tabs;
    ReceivableAccountForm *accountForm = nullptr; // created when its tab is opened
    SingleChoiceButtonBar *allBtnBar, *typeBtnBar;
    Grid *dg;
    ElidedLabel *selectedEntryTotalsLabel;
    ActionList *actions;
    StaleReplyFilter latestAccountRequest, latestEntriesRequest, latestOpenEntriesRequest;
};
