#pragma once

#include "base/rows.h"
#include "ui/grids/record_model.h"
#include "ui/input/queued_click.h"

#include <QElapsedTimer>
#include <QTableView>

class GridCellDelegate;
class QLineEdit;
class SuggestDataInput;

// Shows a list or a tree. Each column is described by a GridColumn; the rows are records or maps:
//
//     auto *guests = new Grid({{"rmno", "room_no", 60}, {"name", "guest_name", 160}, {"arr", "arr_date"}});
//     connect(guests, &Grid::rowActivated, this, [this](const QVariant &guest) { open(toRecord<Guest>(guest)); });
//     guests->setRows(rows);
//
// When the rows are loaded again, the selection, the open branches, the scroll position and text that the user is
// typing are preserved. Enter or a double click emits rowActivated(). Right and Left open and close a branch, and Space
// toggles the row's checkbox. The context menu offers to export the rows. If cells can be edited, Enter saves the typed
// text and moves to the next row. After the last row, the user has to select a row before they can type again.
class Grid : public QTableView, public PaintedItemLocator
{
    Q_OBJECT

public:
    explicit Grid(std::initializer_list<GridColumn> columns = {}, TableDensity density = TableDensity::Normal,
                  QWidget *parent = nullptr);

    void setColumns(const QList<GridColumn> &columns);
    // If true, rows with a list in their field "children" are branches, which can be opened and closed.
    void setTreeMode(bool tree) { recordModel->isTree = tree; }
    // Sets how a row is found again after the list was reloaded. By default, it has the same value in the field "id".
    void setRowIdentity(const RowIdentityFunction &identity) { recordModel->identity = identity; }
    // Sets the fields that identify a row in questions to the user, such as "rmno username".
    void setRowNameFields(const QByteArray &fields)
    {
        recordModel->rowNameFields = fields.isEmpty() ? QByteArrayList() : fields.split(' ');
    }
    QStringList rowNamesForMessages(const QVariantList &rows) const;
    // Optional. Called for new rows when the list is loaded again. Returns whether `newRow` has taken the place of a
    // row that was selected before, and is now selected instead. For example, a reservation in the list is replaced by
    // a row for its room when that gets a number.
    std::function<bool(const QVariant &newRow, const QVariant &selectedRow)> replacesSelectedRowAfterReload;
    void setRowColourFunction(RowColourFunction function);
    // Sets the icon that a tree shows at the beginning of each row.
    void setTreeIconFunction(std::function<QIcon(const QVariant &row, bool open)> icon);
    // If false, Ctrl has no effect on clicks: the clicked row becomes the only selected one. No screen needs this yet.
    bool useCtrlKey = true;

    // Replaces the rows. If the user is typing in a cell, waits until they leave it.
    void setRows(const QVariantList &rows);
    template <IsRecord T>
    void setRows(const QList<T> &rows)
    {
        setRows(toVariantRows(rows));
    }
    // Returns the rows, including the changes that the user has made in the grid.
    QVariantList rows() const { return recordModel->rows(); }
    template <IsRecord T>
    QList<T> rows() const
    {
        return toRecords<T>(rows());
    }

    // Returns the first selected row, or an invalid QVariant.
    QVariant selectedItem() const;
    QVariantList selectedItems() const;
    template <IsRecord T>
    QList<T> selectedItems() const
    {
        return toRecords<T>(selectedItems());
    }
    // Returns the key of the row at this position. With it, a queued click finds its row again.
    QString itemIdAt(QPoint position) const override;
    // Selects the row with the same identity as `row`: see setRowIdentity(). If there is none, clears the selection.
    void select(const QVariant &row) { selectRowWithKey(recordModel->keyOf(row)); }
    void selectRowWithKey(const QString &key);
    // Selects all rows for which the function returns true. The first of them becomes the current row.
    void selectMatchingRows(const std::function<bool(const QVariant &row)> &matches);
    // Selects a row because the selected one was removed. The user hasn't chosen it, so their first arrow key only
    // confirms this row and doesn't move to the next one.
    void selectRowAfterRemoval(int row)
    {
        selectRow(row);
        isSelectionCausedByRemoval = true;
    }
    // To select a row that an action has added: save rowKeys() before the rows are loaded again, and pass them to
    // selectAddedRow() afterwards. If no row was added, it clears the selection.
    QSet<QString> rowKeys() const;
    void selectAddedRow(const QSet<QString> &keysBefore);

    using QTableView::edit;
    // Whether the user has selected the current row. False if it became the current one automatically, for example with
    // Enter in the row above.
    bool isCurrentRowSelectedByUser() const { return currentRowReason == SelectedByUser; }
    // Call this with false after the program has selected a row. Then typed text can't replace a value there.
    void setCurrentRowSelectedByUser(bool isSelectedByUser)
    {
        currentRowReason = isSelectedByUser ? SelectedByUser : ReachedAutomatically;
    }

    // Optional, for lists whose empty cells the user fills one after the other. Returns whether a cell still has to be
    // filled. In such a list:
    // - A frame marks the cell that receives typed text.
    // - Enter goes down to the next cell to fill. When the column is complete, it goes on to the other columns.
    // - Tab goes to the next cell of the row, and then to a row below.
    // - A filled cell can be edited only after the user has selected it, for example with Shift+Tab. So no value is
    //   replaced by mistake.
    std::function<bool(const QVariant &row, const QByteArray &field)> isCellToFillFunction;
    // Returns the result of isCellToFillFunction for this cell. In lists without that function, always returns true.
    bool isCellForUserToFill(const QModelIndex &cell) const;
    // The order in which empty cells are filled: downwards after Enter, or row by row after Tab.
    enum FillOrder { ColumnByColumn, RowByRow };
    // Selects the next cell to fill. Returns false if none was selected.
    bool selectCellToFill(FillOrder order = ColumnByColumn);
    // Returns the cell that receives typed text: the current one, or if it can't be edited, another one in its row.
    QModelIndex cellReceivingTypedText() const;

    // Whether the last click was on a row, but not on an arrow, a checkbox or a link in it.
    bool wasRowClicked() const { return !pressedRowKey.isEmpty(); }
    // Opens a branch, or closes it if `open` is false.
    void expandItem(int row, bool open = true);
    // Optional. Called before a branch is opened or closed. If it returns false, the branch stays as it is.
    std::function<bool(const QVariant &row, bool opening)> canToggleBranch;
    // Optional. Called when the user starts typing in a row. If the row can't be edited, the function has to tell the
    // user why, and return false. `row` is invalid if there is no current row.
    std::function<bool(const QVariant &row)> canEditRow;
    // Sets the children of a branch, for trees that load them when the branch is opened. Does nothing if the row
    // doesn't exist any more.
    void setChildren(const QVariant &row, const QVariantList &children);

    RecordModel *model() const { return recordModel; }

    // Writes rows to a spreadsheet file, by default those of the grid. The context menu calls exportFunction. Replace
    // that function if the grid shows only one page of a longer list.
    void exportFile(const std::optional<QVariantList> &rows = {});
    std::function<void()> exportFunction = [this] { exportFile(); };

Q_SIGNALS:
    void rowActivated(const QVariant &row);
    void rowSelectionChanged();
    void edited(int row, const QByteArray &field); // the user has edited a cell or toggled a checkbox
    void branchOpened(const QVariant &row);
    void branchClosed(const QVariant &row);

protected:
    bool event(QEvent *event) override;
    bool edit(const QModelIndex &cell, EditTrigger trigger, QEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyboardSearch(const QString &text) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void paintEvent(QPaintEvent *event) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;

private:
    void connectHeader();
    void connectModel();
    const GridCellDelegate &cellDelegate() const;
    bool isEditable(const QModelIndex &cell) const { return recordModel->flags(cell) & Qt::ItemIsEditable; }
    void replaceRowsKeepingSelection(const QVariantList &newRows);
    bool mustKeepCellOpen(const QVariantList &newRows) const;
    QSet<QString> openBranchKeys() const;
    void reopenBranches(const QSet<QString> &keys);
    void updateKeysOfReplacedRows(const QVariantList &selectedRows, const QSet<QString> &oldKeys,
                                  QSet<QString> &selectedKeys, QString &currentKey) const;
    void restoreSelection(const QSet<QString> &selectedKeys, const QString &currentKey,
                          const QModelIndex &oldCurrentCell);
    QItemSelection selectionOfRows(const QSet<QString> &keys) const;
    bool rejectTypingIfNotEditable() const;
    // The key with which the user has left a cell.
    enum class LeavingKey { Enter, Tab, ShiftTab };
    void selectCellAfterEditing(LeavingKey key);
    bool moveToNextCellToFill(LeavingKey key);     // only in lists whose empty cells the user fills
    enum Direction { Backward = -1, Forward = 1 }; // added to the number of a column or cell
    static Direction directionOfTab(LeavingKey key) { return key == LeavingKey::ShiftTab ? Backward : Forward; }
    bool selectNextEditableCell(Direction direction);        // in the same row
    QModelIndex findEditableCell(Direction direction) const; // in any row
    void selectCellBeside(Direction direction);              // after Left or Right
    bool selectCurrentRowInsteadOfMoving();
    bool handleEnterWithoutEditor(QKeyEvent *event);
    bool handleKeyForRow(int key, const QModelIndex &currentCell);
    void toggleBranch(int row) { expandItem(row, !recordModel->isOpen(row)); }
    void closeBranchOrSelectParent(int row);
    void updateInputMethodEnabled();
    QLineEdit *unfocusedEditor() const;
    void sendToUnfocusedEditor(QLineEdit *editor, QInputMethodEvent *event);
    void openEditorKeepingFocus(QInputMethodEvent *event);
    bool toggleCellCheckBox(const QModelIndex &cell);
    void saveCodeWhenValidated(SuggestDataInput *editor);
    void notifyRowActivated(const QModelIndex &cell);
    struct ColumnWidths;
    ColumnWidths measureColumn(int column) const;
    ColumnWidths *findColumnForRemainingWidth(QList<ColumnWidths> &columns) const;
    static ColumnWidths *findWidestTextColumn(QList<ColumnWidths> &columns);
    static void growColumns(QList<ColumnWidths *> &columns, int ColumnWidths::*targetWidth, int &availableWidth);
    void fitColumnWidths();
    bool isColumnShown(int column) const; // false if the column is hidden, or has the width 0
    int widthOfCaptionAndContent(int column) const;
    bool areColumnWidthsOutdated() const;
    void fitRowHeights();

    RecordModel *recordModel;
    // The cell that was last pressed with the mouse. It becomes invalid when the rows are replaced, and is then found
    // again by its key and column.
    QPersistentModelIndex pressedCell;
    int pressedColumn = -1;
    QString pressedRowKey; // empty if the user has pressed an arrow, a checkbox or a link in the row
    std::optional<QVariantList> rowsReceivedWhileEditing; // rows that have arrived while the user was typing
    bool isReplacingRows = false;
    bool isSelectionCausedByRemoval = false; // the selected row wasn't chosen by the user
    bool isReplacingFilledValue = false;     // the user edits a cell that was already filled: see isCellToFillFunction
    // Whether the column widths are being computed, were computed, or were set by the user.
    bool isFittingColumns = false, areColumnsFitted = false, areWidthsSetByUser = false;
    bool hasMultilineCells = false;
    QString searchedText; // see keyboardSearch()
    QElapsedTimer timeSinceSearch;
    QPersistentModelIndex cellBeforeSearch;
    QItemSelection selectionBeforeSearch;
    QSet<int> rowsWithFittedHeight; // rows whose height already fits their content
    // Why this row is the current one:
    enum {
        SelectedByUser,
        ReachedAutomatically, // for example, the user has pressed Enter in the row above
        EndOfListReached,     // the user has pressed Enter or Tab here, but there is no further cell to edit
    } currentRowReason = SelectedByUser;
};
