#pragma once

#include "hotel/price/price_sheet.h"

#include <QAbstractTableModel>
#include <QTableView>

class SheetModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    void setSheet(const PriceSheet &sheet);
    const PriceSheet &sheet() const { return prices; }
    void saved(const CodeRatecodeDetailDtoS &request);

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : prices.days(); }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : int(prices.rmtypes().size());
    }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override
    {
        return QAbstractTableModel::flags(index) | Qt::ItemIsEditable;
    }
    // An amount, or nothing to take back what was typed there.
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;

Q_SIGNALS:
    void edited();

private:
    PriceSheet prices;
};

// Prices as in a spreadsheet: days go down, room types across. What is typed goes into all selected cells, and stands
// out until it is saved.
class SheetTable : public QTableView
{
    Q_OBJECT

public:
    SheetTable();
    SheetModel *const sheet;

    // All days of the week or month around the cursor, in the selected room types.
    void selectWeek();
    void selectMonth();
    // The first selected day's prices to the others; a single cell takes the one above.
    void copyDown();

protected:
    bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void selectDays(int from, int to);
    void copy() const;
    void paste();

    QModelIndex editedCell;
    QModelIndexList targets; // of what is being typed
};
