#pragma once

#include "app/window/module_area.h"
#include "hotel/receivable/receivable_view.h"

class AccountForm;
class AccountSummary;
class ActionList;
class ButtonBar;
class ElidedLabel;
class Grid;
class Tabs;

// One receivable account: what is owed, by whom and since when, what can be done with it, and its record. It opens with
// the account, and shows the last one without.
class ArAccountClient : public HistroyClient
{
    Q_OBJECT

public:
    ArAccountClient();
    void dealWithData(const QVariant &data) override;
    void opened() override;
    void closed() override;
    void refresh() override;
    // The open entries of the account, as the hotel answers them.
    void setOpenEntries(const QList<ArAccount> &open);

private:
    enum EntryView { Nothing = -1, Entries, Months, Details };
    QWidget *createEntriesPage();
    QWidget *createRecordPage();
    void setAccount(const ArAccountDto &account);
    void loadAccount(const QString &id);
    void loadEntries();
    void clear();
    void updateSelection();
    void showSelectionTotals();
    void selectMatching(const EntryFilter &filter);

    ReceivableView accountView;
    EntryView listedView = Nothing;
    AccountSummary *summary;
    Tabs *tabs;
    AccountForm *form = nullptr; // once somebody has seen it
    ButtonBar *allBtnBar, *typeBtnBar;
    Grid *dg;
    ElidedLabel *sums;
    ActionList *actions;
    StaleReplyFilter latest, latestEntries, latestOpen;
};
