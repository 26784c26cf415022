#pragma once

#include "app/window/module_area.h"

class ActionList;
class AutoSaveSheet;
class ChoiceBox;
class CompletionHandler;
class ListCallback;
class QComboBox;
class QLineEdit;

// Edits the sales budget. Each row is an item, with a column for each month. Some items are entered by day.
class BudgetEnterClient : public HistroyClient
{
    Q_OBJECT

public:
    BudgetEnterClient();
    void opened() override;
    void refresh() override;

private:
    AutoSaveSheet *createMonthlyBudgetSheet();
    ActionList *createActions();
    void fetchItems(const QString &year, const ListCallback &show);
    void searchIfItemFilterChanged();
    QVariant selectedItem() const;
    void openNewItemForm(const CompletionHandler &done);
    // `monthField` is the field with the budget of the month, such as "value3" for March.
    void openDailyBudget(const QVariant &item, const QByteArray &monthField);

    QComboBox *const yearComboBox;
    QLineEdit *const itemFilter;
    ChoiceBox *const monthlyOrDailyEntryFilter;
    AutoSaveSheet *const monthlyBudgetSheet;
    QString lastSearchedItem; // the text of `itemFilter` at the last search
};
