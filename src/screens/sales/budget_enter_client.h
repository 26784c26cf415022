#pragma once

#include "app/window/module_area.h"

class Done;
class FigureSheet;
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
    QVariant chosen() const;
    void add(const Done &done);
    void openDays(const QVariant &item, const QByteArray &month);

    QComboBox *const year;
    FigureSheet *months;
    QString asked; // the name that the items were searched by
};
