#pragma once

#include "ui/fields/amount.h"
#include "ui/input/queued_click.h"

#include <QTableView>

// A table of numbers that is edited like a spreadsheet. It works with any model. The first columns can stay visible at
// the left while the user scrolls:
//
//     auto *prices = new SheetTable(model, {48, 120}); // the widths of two such columns
//     connect(prices, &SheetTable::cellSelected, this, &Prices::showDay);
//
// If several cells are selected, a typed value is written to all of them. A double click or F2 edits the existing
// value. Enter moves to the next cell in `enterDirection`, and Tab to the next column. The flags() of the model decide
// which cells can be edited, and its setData() returns false if a value is invalid. To save each value on the server as
// soon as it is entered, use AutoSaveSheet.
class SheetTable : public QTableView, public PaintedItemLocator
{
    Q_OBJECT

public:
    explicit SheetTable(QAbstractItemModel *model, const QList<int> &fixedWidths = {}, QWidget *parent = nullptr);

    AmountFormat amountFormat;
    Qt::Orientation enterDirection = Qt::Vertical;
    // The table with the columns that stay visible; null if there are none.
    QTableView *const fixedColumnsTable;

    void selectFirstCell();
    // Selects the rows from `from` to `to`. The selected columns stay the same.
    void selectRows(int from, int to);
    // Copies the values of the first selected row to the other selected rows. If only one row is selected, copies the
    // values from the row above.
    void copyFirstSelectedRowDown();
    // Whether a cell editor contains a value that isn't in the model yet.
    bool hasUncommittedInput() const;
    // Returns a text that identifies the cell at this position. A click that was queued is refused if another cell is
    // there afterwards.
    QString itemIdAt(QPoint position) const override;

Q_SIGNALS:
    // The user has moved to this cell, or has clicked it again.
    void cellSelected(const QModelIndex &cell);
    void headerClicked(int column);
    void uncommittedInputChanged();
    // The user has tried to type in a cell that can't be edited.
    void readOnlyEditAttempted(const QModelIndex &cell);

protected:
    bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void updateGeometries() override;
    void keyboardSearch(const QString &) override {} // Qt would go to a cell that begins with the typed digit
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
    // Ignores text from an input method. It can still arrive, although inputMethodQuery() disables input methods, if
    // the user has typed it before the sheet was opened.
    void inputMethodEvent(QInputMethodEvent *) override {}

private:
    friend class SheetDelegate; // paints the cells and writes typed values
    void selectCellAfterEditing(QAbstractItemDelegate::EndEditHint hint);
    void extendSelectionTo(const QModelIndex &cell);
    enum Step { Backward = -1, Forward = 1 }; // added to the number of a row or column
    bool moveCurrentCell(Qt::Orientation direction, Step step);
    // Writes a number to the model, or clears the cell if the text is empty. Returns false if the text isn't a number
    // or the model rejects it.
    bool writeNumber(const QModelIndex &cell, const QString &text);
    // Writes a number to all cells. If one of them doesn't accept it, tells the user.
    void writeNumberToCells(const QModelIndexList &cells, const QString &text);
    void showRejectedValueToast(const QString &text);
    void copy() const;
    void paste();
    void updateFixedColumns(const QList<int> &fixedWidths);
    void fitColumnWidthsToContent();

    QPersistentModelIndex editedCell;
    QModelIndexList cellsReceivingTypedValue; // the cells to which the typed value will be written
};
