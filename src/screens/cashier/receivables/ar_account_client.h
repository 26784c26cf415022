#pragma once

#include "app/window/module_area.h"
#include "hotel/receivable/receivable_view.h"

class AccountForm;
class AccountHead;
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
    void fill(const QList<ArAccount> &open);

private:
    enum Show { Nothing = -1, Entries, Months, Details };
    QWidget *makeEntries();
    QWidget *makeRecord();
    void take(const ArAccountDto &account);
    void load(const QString &id);
    void list();
    void clear();
    void choose();
    void showSums();
    void selectThose(const EntryFilter &filter);

    ReceivableView shown;
    Show listed = Nothing;
    AccountHead *head;
    Tabs *tabs;
    AccountForm *form = nullptr; // once somebody has seen it
    ButtonBar *allBtnBar, *typeBtnBar;
    Grid *dg;
    ElidedLabel *sums;
    ActionList *actions;
    Latest latest, latestEntries, latestOpen;
};
