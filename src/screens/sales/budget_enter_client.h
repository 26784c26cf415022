#pragma once

#include "app/window/module_area.h"

class CompletionHandler;
class AutoSaveSheet;
class QComboBox;

// What the hotel means to sell, item by item and month by month. Some items are entered by day.
class BudgetEnterClient : public HistroyClient
{
    Q_OBJECT

public:
    BudgetEnterClient();
    void opened() override;
    void refresh() override;

private:
    QVariant selectedItem() const;
    void add(const CompletionHandler &done);
    void openDays(const QVariant &item, const QByteArray &month);

    QComboBox *const year;
    AutoSaveSheet *months;
    QString searchedName; // the name that the items were searched by
};
