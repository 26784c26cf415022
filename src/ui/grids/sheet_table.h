#pragma once

#include "ui/fields/amount.h"

#include <QTableView>

// Figures as in a spreadsheet, over any model. Some of its columns may stay in view at the left:
//
//     auto *prices = new SheetTable(model, {48, 120});    // the first two, and how wide they are
//     connect(prices, &SheetTable::cellPicked, this, &Prices::showDay);
//
// What is typed on a cell takes the place of its figure, and goes into all selected cells; a double click opens the
// figure as it is, and in a dialog F2 does. Enter goes on the way that `onward` tells, Tab to the next column, both
// from the last cell of a row into the next one. The model says which cells are typed in, and refuses a figure by
// answering false: the old one stays. Figures that the hotel stores one by one are a FigureSheet.
class SheetTable : public QTableView
{
    Q_OBJECT

public:
    explicit SheetTable(QAbstractItemModel *model, const QList<int> &fixedWidths = {}, QWidget *parent = nullptr);

    AmountFormat amountFormat;
    Qt::Orientation enterDirection = Qt::Vertical;
    // The columns that stay in view, if any.
    QTableView *const fixedColumns;

    // The top left figure.
    void selectFirst();
    // These rows of the selected columns.
    void selectRows(int from, int to);
    // The first selected row's figures to the others; a single cell takes the one above.
    void copyDown();
    // A figure is being typed, and isn't in the model yet.
    bool isTyping() const;

Q_SIGNALS:
    // With the mouse or the keys; another press on the same cell counts, too.
    void cellPicked(const QModelIndex &cell);
    void headerClicked(int column);
    // The first key of a figure, and its end.
    void typingChanged();
    // Somebody wants to type in a cell that isn't typed in.
    void editRejected(const QModelIndex &cell);

protected:
    bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void currentChanged(const QModelIndex &now, const QModelIndex &before) override;
    void updateGeometries() override;
    void keyboardSearch(const QString &) override {} // would go elsewhere before the next digit

private:
    friend class SheetDelegate;
    void selectTo(const QModelIndex &cell);
    bool moveCurrentCell(Qt::Orientation way, int step);
    // Takes a text that is a figure, or none to clear the cell.
    bool write(const QModelIndex &cell, const QString &text);
    void write(const QModelIndexList &cells, const QString &text);
    void showRejectedToast(const QString &text);
    void copy() const;
    void paste();
    void fitColumns();

    QPersistentModelIndex editedCell;
    QModelIndexList editTargets; // of what is being typed
};
