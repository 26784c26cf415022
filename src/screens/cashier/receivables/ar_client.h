#pragma once

#include "app/window/module_area.h"

class ReceivableAccountForm;
class SingleChoiceButtonBar;
class ListView;

// Lists the receivable accounts with the amounts due, and a form for the selected account. A receivable account, in
// short "AR", is for a customer who pays later, such as a company.
class ArClient : public HistroyClient
{
    Q_OBJECT

public:
    ArClient();
    void opened() override;
    void refresh() override;

private:
    QVariantList filterByCategoryAndState(QVariantList accounts) const;
    void updateCategoryButtons();

    QStringList categoryButtonCodes; // the first one is empty, for all categories
    SingleChoiceButtonBar *const categoryButtons, *const stateButtons;
    ListView *const list;
    ReceivableAccountForm *const form;
};
