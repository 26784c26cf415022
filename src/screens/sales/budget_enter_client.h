#pragma once

#include "app/window/module_area.h"

class CompletionHandler;
class AutoSaveSheet;
class QComboBox;

// Edits the sales budget. Each row is an item, with a column for each month. Some items are entered by day.
class BudgetEnterClient : public HistroyClient
{
    Q_OBJECT

public:
    BudgetEnterClient();
    void opened() override;
    void refresh() override;

private:
    QVariant selectedItem() const;
    void openNewItemForm(const CompletionHandler &done);
    void openDailyBudget(const QVariant &item, const QByteArray &month);

    QComboBox *const year;
    AutoSaveSheet *monthlyBudgetSheet;
    QString lastSearchedName; // the text for which the items were last searched
};
