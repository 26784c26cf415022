#pragma once

#include "app/window/module_area.h"

class AccountForm;
class ButtonBar;
class ListView;

// Who owes the hotel, how much and since when, with the record of the selected account below.
class ArClient : public HistroyClient
{
    Q_OBJECT

public:
    ArClient();
    void opened() override;
    void refresh() override;

private:
    QVariantList filterAccounts(QVariantList accounts) const;
    void loadCategories();

    QStringList categories; // the first one is all
    ButtonBar *const category, *const state;
    ListView *const list;
    AccountForm *const form;
};
