#include "ui/grids/grid.h"

#include "base/callback.h"
#include "base/text/language.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/field_error.h"
#include "ui/grids/file_export.h"
#include "ui/grids/grid_cells.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/oc_container.h"
#include "ui/theme/message_link.h"
#include "ui/theme/texts.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMetaMethod>
#include <QPainter>
#include <QScrollBar>

Grid::Grid(std::initializer_list<GridColumn> columns, TableDensity density, QWidget *parent)
    : QTableView(parent)
    , recordModel(new RecordModel(this))
{
    applyGridStyle(this, density);
    delete itemDelegate(); // a GridDelegate, which applyGridStyle() has created
    setItemDelegate(new GridCellDelegate(this, recordModel, density));
    setHorizontalHeader(new SelectAllHeader(this, recordModel, density));
    horizontalHeader()->setStretchLastSection(true);
    constexpr int noColumn = -1; // until the user clicks a caption, the rows keep the order of setRows()
    horizontalHeader()->setSortIndicator(noColumn, Qt::AscendingOrder);
    setSelectionMode(SingleSelection);
    setTabKeyNavigation(false);
    setModel(recordModel);
    setSortingEnabled(true);
    // The whole row is painted differently if it is the current one.
    connect(selectionModel(), &QItemSelectionModel::currentRowChanged, viewport(), qOverload<>(&QWidget::update));
    setColumns(columns);
    connect(this, &Grid::doubleClicked, this, [this](const QModelIndex &cell) {
        if (!isEditable(cell)) // otherwise, the double click opens the editor
            notifyRowActivated(cell);
    });
    connectHeader();
    connectModel();
    callNowAndOnLanguageChange(this, [this] {
        if (recordModel->columnCount() > 0)
            Q_EMIT recordModel->headerDataChanged(Qt::Horizontal, 0, recordModel->columnCount() - 1);
        fitColumnWidths();
        viewport()->update();
    });
}

void Grid::connectHeader()
{
    horizontalHeader()->setResizeContentsPrecision(50); // only the first rows determine the widths of the columns
    connect(horizontalHeader(), &QHeaderView::sectionResized, this, [this] {
        rowsWithFittedHeight.clear(); // because texts may be wrapped differently now
        const bool isDraggedByUser = QApplication::mouseButtons() && horizontalHeader()->underMouse();
        if (isDraggedByUser && !isFittingColumns)
            areWidthsSetByUser = true;
    });
}

void Grid::connectModel()
{
    connect(recordModel, &RecordModel::dataChanged, this, [this] { rowsWithFittedHeight.clear(); });
    // The user has added a row, and can type in it at once.
    connect(recordModel, &RecordModel::rowsInserted, this, [this] { currentRowReason = SelectedByUser; });
    connect(recordModel, &RecordModel::rowsRemoved, this, [this] {
        // An error message may have been about a cell of a removed row.
        clearFieldError(this);
        showFieldHint(this, {}); // hides the hint
    });
    connect(recordModel, &RecordModel::edited, this, [this](int row, const QByteArray &field) {
        if (rowsReceivedWhileEditing) // they will replace the edited row, and must contain the new value
            for (auto &receivedRow : *rowsReceivedWhileEditing)
                if (recordModel->keyOf(receivedRow) == recordModel->key(row))
                    setValue(receivedRow, field, value(recordModel->row(row), field));
        Q_EMIT edited(row, field);
    });
}

const GridCellDelegate &Grid::cellDelegate() const { return *static_cast<GridCellDelegate *>(itemDelegate()); }

void Grid::setColumns(const QList<GridColumn> &columns)
{
    recordModel->setColumns(columns);
    hasMultilineCells = false;
    for (int i = 0; i < columns.size(); ++i) {
        const auto kind = columns[i].kind;
        setColumnWidth(i, Theme::size(columns[i].width));
        hasMultilineCells |=
            kind == GridColumn::OneNamePerLine || kind == GridColumn::Wrapped || kind == GridColumn::RichText;
        if (kind == GridColumn::SelectionCheckBox)
            setSelectionMode(ExtendedSelection); // with these checkboxes, the user can select several rows
    }
    rowsWithFittedHeight.clear();
    areColumnsFitted = areWidthsSetByUser = false;
}

void Grid::setRowColourFunction(RowColourFunction function)
{
    recordModel->rowColourFunction = std::move(function);
    viewport()->update();
}

void Grid::setTreeIconFunction(std::function<QIcon(const QVariant &, bool)> icon)
{
    recordModel->treeIconFunction = std::move(icon);
    viewport()->update();
}

// Whether new rows have to wait until the open cell is closed.
bool Grid::mustKeepCellOpen(const QVariantList &newRows) const
{
    if (state() != EditingState)
        return false;
    const bool hasUserLeftInvalidText = isUnfocusedInvalidCellOpen(this);
    if (!hasUserLeftInvalidText)
        return true; // the user is still typing
    // The cell stays open with the invalid text, unless its row doesn't exist any more.
    const auto isCurrentRow = [this](const QVariant &row) {
        const int rowNumber = recordModel->findRowByKey(recordModel->keyOf(row));
        return rowNumber >= 0 && rowNumber == currentIndex().row();
    };
    return std::ranges::any_of(newRows, isCurrentRow);
}

void Grid::setRows(const QVariantList &rows)
{
    if (mustKeepCellOpen(rows)) {
        rowsReceivedWhileEditing = rows; // closeEditor() will show them
        return;
    }
    // If these rows have waited until a cell was closed, an error message is about the text that was just typed there.
    // Otherwise, it was about the previous rows.
    const bool haveRowsWaited = rowsReceivedWhileEditing.has_value();
    rowsReceivedWhileEditing.reset();
    if (!haveRowsWaited)
        clearFieldError(this);
    if (rows.isEmpty())
        currentRowReason = SelectedByUser; // so that the user can type at once when the list has rows again
    replaceRowsKeepingSelection(rows);
}

// Shows the new rows, with the same selection, open branches and scroll position as before.
void Grid::replaceRowsKeepingSelection(const QVariantList &newRows)
{
    const auto selectedRows = selectedItems();
    const bool canSelectedRowsBeReplaced = replacesSelectedRowAfterReload && !selectedRows.isEmpty();
    const auto oldKeys = canSelectedRowsBeReplaced ? rowKeys() : QSet<QString>();
    QSet<QString> selectedKeys;
    for (const auto &row : selectedRows)
        selectedKeys.insert(recordModel->keyOf(row));
    selectedKeys.remove({}); // rows without a key can't be found again
    const auto openBranches = openBranchKeys();
    const auto oldCurrentCell = currentIndex(); // only its row and column number are used after the rows are replaced
    auto currentKey = oldCurrentCell.isValid() ? recordModel->key(oldCurrentCell.row()) : QString();
    const int scrollPosition = verticalScrollBar()->value();
    const bool hadSelection = selectionModel()->hasSelection();

    isReplacingRows = true;
    rowsWithFittedHeight.clear();
    recordModel->setRows(newRows);
    reopenBranches(openBranches);
    if (canSelectedRowsBeReplaced) // changes selectedKeys and currentKey
        updateKeysOfReplacedRows(selectedRows, oldKeys, selectedKeys, currentKey);
    if (recordModel->rowCount() > 0 && oldCurrentCell.isValid())
        restoreSelection(selectedKeys, currentKey, oldCurrentCell);
    verticalScrollBar()->setValue(scrollPosition);
    // If the widths still suit the new rows, they stay the same, so that the columns don't jump on each page.
    if (!areColumnsFitted || areColumnWidthsOutdated())
        fitColumnWidths();
    isReplacingRows = false;
    if (hadSelection)
        Q_EMIT rowSelectionChanged(); // even if the same rows are selected, because their values may have changed
}

QSet<QString> Grid::openBranchKeys() const
{
    if (!recordModel->isTree)
        return {};
    QSet<QString> openKeys;
    for (int row = 0; row < recordModel->rowCount(); ++row)
        if (recordModel->isOpen(row))
            openKeys.insert(recordModel->key(row));
    openKeys.remove({}); // rows without a key can't be found again
    return openKeys;
}

void Grid::reopenBranches(const QSet<QString> &keys)
{
    if (keys.isEmpty())
        return;
    constexpr bool open = true;
    for (int row = 0; row < recordModel->rowCount(); ++row) {
        if (!keys.contains(recordModel->key(row)))
            continue;
        if (!canToggleBranch || canToggleBranch(recordModel->row(row), open))
            recordModel->setBranchOpen(row, open);
    }
}

// Replaces the keys of selected rows by those of the new rows that have taken their place: see
// replacesSelectedRowAfterReload. If the current row was replaced, clears `currentKey`, so that restoreSelection()
// makes the first selected row the current one.
void Grid::updateKeysOfReplacedRows(const QVariantList &selectedRows, const QSet<QString> &oldKeys,
                                    QSet<QString> &selectedKeys, QString &currentKey) const
{
    for (int row = 0; row < recordModel->rowCount(); ++row) {
        const auto newKey = recordModel->key(row);
        if (oldKeys.contains(newKey))
            continue;
        for (const auto &selectedRow : selectedRows) {
            if (!replacesSelectedRowAfterReload(recordModel->row(row), selectedRow))
                continue;
            const auto replacedKey = recordModel->keyOf(selectedRow);
            selectedKeys.remove(replacedKey);
            selectedKeys.insert(newKey);
            if (currentKey == replacedKey)
                currentKey.clear();
        }
    }
}

// The current row, from which the arrow keys move on, stays the same. If it doesn't exist any more, the first selected
// row becomes the current one. If no row is selected, the row at the same position does.
void Grid::restoreSelection(const QSet<QString> &selectedKeys, const QString &currentKey,
                            const QModelIndex &oldCurrentCell)
{
    const auto newSelection = selectionOfRows(selectedKeys);
    int row = recordModel->findRowByKey(currentKey);
    if (row < 0 && !newSelection.isEmpty())
        row = newSelection.first().top();
    else if (row < 0)
        row = std::min(oldCurrentCell.row(), recordModel->rowCount() - 1);
    selectionModel()->setCurrentIndex(recordModel->index(row, oldCurrentCell.column()), QItemSelectionModel::NoUpdate);
    selectionModel()->select(newSelection, QItemSelectionModel::ClearAndSelect);
}

// Returns a selection in which consecutive rows are one range, because a range for each row would be slow.
QItemSelection Grid::selectionOfRows(const QSet<QString> &keys) const
{
    if (keys.isEmpty())
        return {};
    QItemSelection selection;
    for (int row = 0; row < recordModel->rowCount(); ++row)
        if (keys.contains(recordModel->key(row))) {
            const int firstRow = row;
            while (row + 1 < recordModel->rowCount() && keys.contains(recordModel->key(row + 1)))
                ++row;
            selection.select(recordModel->index(firstRow, 0), recordModel->index(row, recordModel->columnCount() - 1));
        }
    return selection;
}

QVariant Grid::selectedItem() const { return selectedItems().value(0); }

// Returns the rows in the order of the list. Qt's ranges are in the order of the clicks, and may overlap.
QVariantList Grid::selectedItems() const
{
    QVariantList rows;
    const auto ranges = selectionModel()->selection();
    QList<int> rowNumbers;
    for (const auto &range : ranges)
        for (int row = range.top(); row <= range.bottom(); ++row)
            rowNumbers.append(row);
    std::sort(rowNumbers.begin(), rowNumbers.end());
    rowNumbers.erase(std::unique(rowNumbers.begin(), rowNumbers.end()), rowNumbers.end());
    for (const int row : rowNumbers)
        rows.append(recordModel->row(row));
    return rows;
}

QString Grid::itemIdAt(QPoint position) const
{
    const auto cell = indexAt(position);
    return cell.isValid() ? recordModel->key(cell.row()) : QString();
}

void Grid::selectRowWithKey(const QString &key)
{
    const int rowNumber = recordModel->findRowByKey(key);
    if (rowNumber < 0)
        clearSelection();
    else
        selectRow(rowNumber);
}

void Grid::selectMatchingRows(const std::function<bool(const QVariant &)> &matches)
{
    QItemSelection selection;
    for (int row = 0; row < recordModel->rowCount(); ++row)
        if (matches(recordModel->row(row)))
            selection.select(recordModel->index(row, 0), recordModel->index(row, recordModel->columnCount() - 1));
    if (!selection.isEmpty())
        selectionModel()->setCurrentIndex(recordModel->index(selection.first().top(), 0),
                                          QItemSelectionModel::NoUpdate);
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

QStringList Grid::rowNamesForMessages(const QVariantList &rows) const
{
    QStringList names;
    for (const auto &row : rows)
        names << recordModel->rowName(row);
    names.removeAll(QString());
    return names;
}

QSet<QString> Grid::rowKeys() const
{
    QSet<QString> allKeys;
    for (int row = 0; row < recordModel->rowCount(); ++row)
        allKeys.insert(recordModel->key(row));
    return allKeys;
}

// If there are several new rows, because a colleague has also added one, selects the row with the highest id, which was
// added last. By default, the keys are ids.
void Grid::selectAddedRow(const QSet<QString> &keysBefore)
{
    int addedRow = -1;
    for (int row = 0; row < recordModel->rowCount(); ++row) {
        const auto key = recordModel->key(row);
        const bool isNew = !keysBefore.contains(key);
        if (isNew && (addedRow < 0 || key.toDouble() > recordModel->key(addedRow).toDouble()))
            addedRow = row;
    }
    if (addedRow < 0)
        clearSelection();
    else
        selectRow(addedRow);
}

void Grid::expandItem(int row, bool open)
{
    if (!recordModel->isTree || !recordModel->isBranch(row) || recordModel->isOpen(row) == open)
        return;
    const auto item = recordModel->row(row);
    if (canToggleBranch && !canToggleBranch(item, open))
        return;
    recordModel->setBranchOpen(row, open);
    if (open)
        Q_EMIT branchOpened(item);
    else
        Q_EMIT branchClosed(item);
}

void Grid::setChildren(const QVariant &row, const QVariantList &children)
{
    if (const int rowNumber = recordModel->findRowWithSameKey(row); rowNumber >= 0)
        recordModel->setChildren(rowNumber, children);
}

void Grid::exportFile(const std::optional<QVariantList> &otherRows)
{
    FileExportUtil::exportXls(otherRows ? *otherRows : rows(), this);
}

void Grid::notifyRowActivated(const QModelIndex &cell)
{
    if (cell.isValid())
        Q_EMIT rowActivated(recordModel->row(cell.row()));
}

// Keeps the cell open until the typed code is validated. The user has left the cell before the list of codes has
// arrived. Until then, the next keys are queued.
void Grid::saveCodeWhenValidated(SuggestDataInput *editor)
{
    const auto saveAndClose = [this, editor] {
        if (editor->isAncestorOf(QApplication::focusWidget()))
            setFocus(Qt::PopupFocusReason); // otherwise, the focus would leave the grid when the editor closes
        commitData(editor);
        closeEditor(editor, QAbstractItemDelegate::NoHint);
    };
    const auto saveAndReleaseKeys = releaseAfter(TypeAhead::pauseInput(this), saveAndClose);
    disconnect(editor, &SuggestDataInput::validated, editor, nullptr); // the cell may be left several times
    connect(editor, &SuggestDataInput::validated, editor, saveAndReleaseKeys, Qt::QueuedConnection);
}

void Grid::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint)
{
    const bool isCancelled = hint == QAbstractItemDelegate::RevertModelCache;
    auto *codeField = qobject_cast<SuggestDataInput *>(editor);
    if (codeField && codeField->isTypedCodePending() && !isCancelled) {
        saveCodeWhenValidated(codeField);
        return;
    }
    const bool isEnter = hint == QAbstractItemDelegate::SubmitModelCache;
    const bool isShiftTab = hint == QAbstractItemDelegate::EditPreviousItem;
    const bool isTab = hint == QAbstractItemDelegate::EditNextItem || isShiftTab;
    const QPersistentModelIndex editedCell = currentIndex();
    // In a list whose empty cells the user fills, Qt doesn't select the next cell. selectCellAfterEditing() does.
    QTableView::closeEditor(editor, isCellToFillFunction ? QAbstractItemDelegate::NoHint : hint);
    // In other lists, Qt goes to the adjacent cell after Tab, even if that can't be edited. In this case,
    // selectCellAfterEditing() selects another one.
    const bool hasQtSelectedNextCell = isTab && isEditable(currentIndex()) && editedCell != currentIndex();
    if (hasQtSelectedNextCell)
        currentRowReason = ReachedAutomatically;
    else if (isTab)
        setCurrentIndex(editedCell); // selectCellAfterEditing() begins its search there
    if (const auto rows = rowsReceivedWhileEditing)
        setRows(*rows);
    if (isEnter)
        selectCellAfterEditing(LeavingKey::Enter);
    else if (isTab && !hasQtSelectedNextCell)
        selectCellAfterEditing(isShiftTab ? LeavingKey::ShiftTab : LeavingKey::Tab);
}

// Selects the cell in which the user types next.
void Grid::selectCellAfterEditing(LeavingKey key)
{
    if (isCellToFillFunction) {
        currentRowReason = ReachedAutomatically;
        moveToNextCellToFill(key);
        return;
    }
    const auto cellBelow = recordModel->index(currentIndex().row() + 1, currentIndex().column());
    const auto nextCell = key == LeavingKey::Enter ? cellBelow : findEditableCell(directionOfTab(key));
    if (isEditable(nextCell)) {
        setCurrentIndex(nextCell);
        currentRowReason = ReachedAutomatically;
    } else if (currentRowReason == ReachedAutomatically) {
        // If the user had selected this row themselves, they could go on typing here.
        currentRowReason = EndOfListReached;
    }
}

// Returns the next or previous cell that can be edited. It may be in another row. Returns an invalid index if there is
// none.
QModelIndex Grid::findEditableCell(Direction direction) const
{
    const int columns = recordModel->columnCount();
    auto cell = currentIndex();
    do {
        const int cellNumber = cell.row() * columns + cell.column() + direction; // cells are numbered row by row
        // Invalid before the first cell, where the number is -1, and after the last one.
        cell = recordModel->index(cellNumber / columns, cellNumber % columns);
    } while (cell.isValid() && !isEditable(cell));
    return cell;
}

// Selects the next cell to fill. Within the row, Tab also goes to filled cells. If the user has replaced a value that
// was already filled in, doesn't go on to another row. Returns false if no cell was selected.
bool Grid::moveToNextCellToFill(LeavingKey key)
{
    const bool isEnter = key == LeavingKey::Enter, isShiftTab = key == LeavingKey::ShiftTab;
    if (!isEnter && selectNextEditableCell(directionOfTab(key))) {
        if (isShiftTab)
            currentRowReason = SelectedByUser; // the user has gone back to correct a value
        return true;
    }
    const bool canLeaveRow = !isShiftTab && !isReplacingFilledValue;
    return canLeaveRow && selectCellToFill(isEnter ? ColumnByColumn : RowByRow);
}

// Selects the next cell at the right or left that can be edited. Returns false if there is none.
bool Grid::selectNextEditableCell(Direction direction)
{
    auto nextCell = cellReceivingTypedText();
    do
        nextCell = nextCell.siblingAtColumn(nextCell.column() + direction);
    while (nextCell.isValid() && !isEditable(nextCell));
    if (nextCell.isValid())
        setCurrentIndex(nextCell);
    return nextCell.isValid();
}

bool Grid::isCellForUserToFill(const QModelIndex &cell) const
{
    if (!isCellToFillFunction)
        return true;
    return cell.isValid() &&
           isCellToFillFunction(recordModel->row(cell.row()), recordModel->columns[cell.column()].field);
}

bool Grid::selectCellToFill(FillOrder order)
{
    const int columns = recordModel->columnCount();
    // The cells are numbered row by row. So the cell below has a number that is higher by `columns`.
    const int beside = 1, below = columns;
    const auto findCellToFill = [&](int cellNumber, int step) {
        auto cell = recordModel->index(cellNumber / columns, cellNumber % columns);
        while (cell.isValid() && !isCellForUserToFill(cell)) {
            cellNumber += step;
            cell = recordModel->index(cellNumber / columns, cellNumber % columns);
        }
        return cell;
    };
    const auto currentCell = cellReceivingTypedText();
    const int column = std::max(0, currentCell.column());
    const int cellNumber = currentCell.row() * columns + column;
    const int step = order == ColumnByColumn ? below : beside;
    auto nextCell = findCellToFill(cellNumber + step, step);
    // After the last row, the other columns follow, but only if this column is complete. If the user has skipped cells
    // above, no cell is selected, because they may not have noticed that this was the last row.
    const int topOfColumn = column, firstCellOfList = 0;
    const bool isColumnComplete = !findCellToFill(topOfColumn, below).isValid();
    if (!nextCell.isValid() && order == ColumnByColumn && isColumnComplete)
        nextCell = findCellToFill(firstCellOfList, beside);
    if (nextCell.isValid())
        setCurrentIndex(nextCell);
    currentRowReason = ReachedAutomatically; // in any case, so that typed text can't replace a value here
    return nextCell.isValid();
}

// Some cell editors don't handle Tab, so Qt would move the focus out of the grid. Moves it to the next cell instead. In
// a list whose empty cells the user fills one after the other, Tab can also skip a cell without opening its editor.
bool Grid::focusNextPrevChild(bool next)
{
    auto *editor = QApplication::focusWidget(); // it may be a widget inside the editor
    while (editor && editor->parentWidget() != viewport())
        editor = editor->parentWidget();
    if (!editor || state() != EditingState) {
        isReplacingFilledValue = false; // no cell is being edited
        const bool canUserEdit = editTriggers() != NoEditTriggers && isEnabled();
        // Qt also calls this function when the grid is hidden.
        const bool canFillCells = isCellToFillFunction && canUserEdit && isVisible();
        if (canFillCells && moveToNextCellToFill(next ? LeavingKey::Tab : LeavingKey::ShiftTab))
            return true;
        return QTableView::focusNextPrevChild(next);
    }
    commitData(editor);
    closeEditor(editor, next ? QAbstractItemDelegate::EditNextItem : QAbstractItemDelegate::EditPreviousItem);
    return true;
}

// If the user must not type in the current row, tells them why, ignores the next keys, and returns true.
bool Grid::rejectTypingIfNotEditable() const
{
    if (currentRowReason == EndOfListReached) {
        TypeAhead::ignoreKeysUntilPause(Language::text("list_ended"));
        return true;
    }
    const auto currentRow = currentIndex().isValid() ? recordModel->row(currentIndex().row()) : QVariant();
    if (canEditRow && !canEditRow(currentRow)) {
        // canEditRow has already shown a message, and must not be called again for each of the following keys.
        TypeAhead::ignoreKeysUntilPause({});
        return true;
    }
    if (currentRowReason == ReachedAutomatically && !isCellForUserToFill(cellReceivingTypedText())) {
        TypeAhead::ignoreKeysUntilPause(Language::text("list_row_unchosen"));
        return true;
    }
    return false;
}

bool Grid::edit(const QModelIndex &cell, EditTrigger trigger, QEvent *event)
{
    if (trigger == AnyKeyPressed && rejectTypingIfNotEditable())
        return true; // Qt must not use the key for anything else
    if (state() != EditingState)
        isReplacingFilledValue = !isCellForUserToFill(cell);
    return QTableView::edit(cell, trigger, event);
}

QModelIndex Grid::cellReceivingTypedText() const
{
    const auto current = currentIndex();
    const bool canUserType = editTriggers() & AnyKeyPressed;
    if (!canUserType || isEditable(current))
        return current;
    // Finds the first cell of the row that the user has to fill. If there is none, finds the last one that can be
    // edited.
    auto lastEditableCell = current;
    for (int column = 0; column < recordModel->columnCount(); ++column) {
        const auto cell = current.siblingAtColumn(column);
        if (!isEditable(cell))
            continue;
        if (isCellForUserToFill(cell))
            return cell;
        lastEditableCell = cell;
    }
    return lastEditableCell;
}

// Returns the editor of the open cell if it doesn't have the focus: see inputMethodEvent().
QLineEdit *Grid::unfocusedEditor() const
{
    auto *editor = qobject_cast<QLineEdit *>(indexWidget(currentIndex()));
    return editor && !editor->hasFocus() ? editor : nullptr;
}

static bool containsText(const QInputMethodEvent &event)
{
    return !event.commitString().isEmpty() || !event.preeditString().isEmpty();
}

// Opens the cell editor for text from an input method, such as Chinese names. Qt does that only for key presses.
//
// Korean input methods send a syllable when the user has already begun the next one, which would be lost if the focus
// moved to the editor then. So the grid keeps the focus until the next key press or click.
void Grid::inputMethodEvent(QInputMethodEvent *event)
{
    if (auto *editor = unfocusedEditor()) {
        sendToUnfocusedEditor(editor, event);
        return;
    }
    const bool isText = containsText(*event);
    if (isText && rejectTypingIfNotEditable())
        return;
    if (isText && state() != EditingState)
        selectionModel()->setCurrentIndex(cellReceivingTypedText(), QItemSelectionModel::NoUpdate);
    openEditorKeepingFocus(event);
}

void Grid::sendToUnfocusedEditor(QLineEdit *editor, QInputMethodEvent *event)
{
    const bool isText = containsText(*event);
    QApplication::sendEvent(editor, event);
    const bool hasUserCancelledText = !isText && editor->text().isEmpty();
    if (hasUserCancelledText) {
        const auto textBeforeEditing = editor->property("initialValue").toString(); // set by GridCellDelegate
        editor->setText(textBeforeEditing);
        editor->selectAll();
    }
}

void Grid::openEditorKeepingFocus(QInputMethodEvent *event)
{
    // If the text is already complete, QTableView would move the focus to the editor. But the user may already be
    // composing the next syllable. So all text is passed as if it wasn't complete yet.
    QInputMethodEvent composing(event->commitString() + event->preeditString(), {});
    QTableView::inputMethodEvent(&composing);
    if (auto *editor = unfocusedEditor()) {
        // QTableView now waits for the first syllable, to move the focus. An empty event ends that. It also removes the
        // composed text from the editor, so that the original event doesn't insert it twice.
        QInputMethodEvent emptyEvent;
        editor->setFocusPolicy(Qt::NoFocus);
        QTableView::inputMethodEvent(&emptyEvent);
        editor->setFocusPolicy(Qt::StrongFocus);
        QApplication::sendEvent(editor, event);
    }
}

// Moves the focus to the editor when the user presses a key that doesn't belong to the composed text.
bool Grid::event(QEvent *event)
{
    if (event->type() != QEvent::ShortcutOverride) // sent before the key press
        return QTableView::event(event);
    const int key = static_cast<QKeyEvent *>(event)->key();
    // The user also presses Shift and similar keys while composing a syllable.
    const bool isModifier = key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock;
    const bool mayBelongToSyllable = isModifier || key == Qt::Key_unknown;
    auto *editor = unfocusedEditor();
    if (editor && !mayBelongToSyllable) {
        editor->setFocus();
        // FocusGuard returns the focus to the grid if the input method has sent the key without a user action.
        if (editor->hasFocus())
            return QApplication::sendEvent(editor, event);
    }
    return QTableView::event(event);
}

void Grid::focusOutEvent(QFocusEvent *event)
{
    QTableView::focusOutEvent(event);
    if (auto *editor = unfocusedEditor())
        QApplication::sendEvent(editor, event); // closes the cell and saves its text
}

// Allows input methods if typed text goes to a column that accepts them. Otherwise, they would convert the digits of a
// room number or amount, for example to Bopomofo. Qt only checks whether the current cell can be edited.
void Grid::updateInputMethodEnabled()
{
    const auto cell = cellReceivingTypedText();
    setAttribute(Qt::WA_InputMethodEnabled, isEditable(cell) && recordModel->columns[cell.column()].acceptsInputMethod);
}

void Grid::focusInEvent(QFocusEvent *event)
{
    QTableView::focusInEvent(event);
    updateInputMethodEnabled();
}

void Grid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    updateInputMethodEnabled();
    if (isCellToFillFunction)
        viewport()->update(); // moves the frame
}

void Grid::paintEvent(QPaintEvent *event)
{
    QTableView::paintEvent(event);
    if (!isCellToFillFunction || state() == EditingState)
        return;
    const auto cell = cellReceivingTypedText();
    if (isEditable(cell)) {
        QPainter painter(viewport());
        drawCurrentCellFrame(painter, visualRect(cell), hasFocus());
    }
}

// Toggles the checkbox in a cell. Returns false if there is none, or if the list is read-only.
bool Grid::toggleCellCheckBox(const QModelIndex &cell)
{
    if (recordModel->columns[cell.column()].kind == GridColumn::SelectionCheckBox) {
        selectionModel()->setCurrentIndex(cell, QItemSelectionModel::NoUpdate);
        selectionModel()->select(cell, QItemSelectionModel::Toggle | QItemSelectionModel::Rows);
        return true;
    }
    return editTriggers() != NoEditTriggers && recordModel->toggle(cell);
}

void Grid::mousePressEvent(QMouseEvent *event)
{
    if (auto *editor = unfocusedEditor()) {
        editor->setFocus(); // so that the input method sends the last syllable
        setFocus();         // closes the cell and saves its text
    }
    currentRowReason = SelectedByUser;
    isSelectionCausedByRemoval = false;
    const auto cell = indexAt(event->pos());
    pressedCell = cell;
    pressedColumn = cell.column();
    pressedRowKey.clear(); // set below, unless the click is on a checkbox, link or arrow
    if (event->button() == Qt::LeftButton && cell.isValid()) {
        // QTableView handles a click on a checkbox that selects its row, like any click on a row.
        const bool isSelectionCheckBox = recordModel->columns[cell.column()].kind == GridColumn::SelectionCheckBox;
        if (!isSelectionCheckBox && toggleCellCheckBox(cell))
            return;
        if (const auto link = cellDelegate().linkAt(visualRect(cell), cell, event->pos()); !link.isEmpty()) {
            MessageLink::open(link);
            return;
        }
        if (cellDelegate().isOnBranchArrow(visualRect(cell), cell, event->pos()))
            toggleBranch(cell.row());
        else
            pressedRowKey = recordModel->key(cell.row());
    }
    QTableView::mousePressEvent(event);
}

void Grid::mouseDoubleClickEvent(QMouseEvent *event)
{
    const bool haveRowsBeenReplaced = !pressedCell.isValid();
    if (haveRowsBeenReplaced) {
        // Edits the cell of the first click or activates its row, not the one that is below the mouse now.
        const auto clickedCell = recordModel->index(recordModel->findRowByKey(pressedRowKey), pressedColumn);
        if (!clickedCell.isValid()) // the row doesn't exist any more, or the first click was below the rows
            return;
        selectionModel()->setCurrentIndex(clickedCell, QItemSelectionModel::NoUpdate);
        if (!edit(clickedCell, DoubleClicked, event))
            Q_EMIT doubleClicked(clickedCell);
        return;
    }
    // A double click on an arrow or a checkbox counts as two clicks there, and doesn't activate the row.
    const auto cell = indexAt(event->pos());
    if (cell.isValid() && cellDelegate().isOnBranchArrow(visualRect(cell), cell, event->pos())) {
        toggleBranch(cell.row());
        return;
    }
    const bool isLeftClickOnCell = cell.isValid() && event->button() == Qt::LeftButton;
    if (isLeftClickOnCell && toggleCellCheckBox(cell))
        return;
    QTableView::mouseDoubleClickEvent(event);
}

void Grid::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const auto cell = currentIndex();
    const bool isEditing = state() == EditingState;
    const bool hasNoModifier = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::ShiftModifier));
    const bool isUpOrDown = key == Qt::Key_Up || key == Qt::Key_Down;
    const bool isLeftOrRight = key == Qt::Key_Left || key == Qt::Key_Right;
    // Home, End, the arrow keys, PageUp and PageDown
    const bool isNavigationKey = key >= Qt::Key_Home && key <= Qt::Key_PageDown;
    // Left and Right go to another cell only in lists whose empty cells the user fills.
    const bool goesToCellBeside = isCellToFillFunction && isLeftOrRight;
    if (isNavigationKey && !goesToCellBeside)
        currentRowReason = SelectedByUser;
    if (isUpOrDown && hasNoModifier && selectCurrentRowInsteadOfMoving())
        return;
    const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
    if (isEnter && hasNoModifier && !isEditing && handleEnterWithoutEditor(event))
        return;
    if (goesToCellBeside && !isEditing) {
        selectCellBeside(key == Qt::Key_Left ? Backward : Forward);
        return;
    }
    const bool canBeKeyForRow = cell.isValid() && hasNoModifier && !isEditing;
    if (canBeKeyForRow && handleKeyForRow(key, cell))
        return;
    const auto typedText = event->text();
    const bool isText = !typedText.isEmpty() && typedText[0].isPrint();
    const bool isSpaceForRow = canBeKeyForRow && key == Qt::Key_Space; // Qt selects the row
    const bool opensEditor = isText && !isSpaceForRow && cell.isValid() && !isEditing;
    if (opensEditor) // Qt opens that of the current cell
        selectionModel()->setCurrentIndex(cellReceivingTypedText(), QItemSelectionModel::NoUpdate);
    QTableView::keyPressEvent(event);
}

// Activates the current row, or passes Enter to the form or dialog around the grid. Returns false if neither applies.
bool Grid::handleEnterWithoutEditor(QKeyEvent *event)
{
    // In a list in which Enter activates a row, it does nothing if there is no row. Otherwise, it would move the focus,
    // and the next Enter might press a button.
    static const auto rowActivatedSignal = QMetaMethod::fromSignal(&Grid::rowActivated);
    const bool canActivateRows = isSignalConnected(rowActivatedSignal);
    if (canActivateRows) {
        notifyRowActivated(currentIndex());
        return true;
    }
    if (currentIndex().isValid()) {
        event->ignore();
        return true;
    }
    return false;
}

// Called for Up and Down. Returns true if the key only selects or confirms the current row.
bool Grid::selectCurrentRowInsteadOfMoving()
{
    if (isSelectionCausedByRemoval) {
        isSelectionCausedByRemoval = false; // this key confirms the row: see selectRowAfterRemoval()
        return true;
    }
    // In lists with MultiSelection, arrow keys don't select rows, because Space does.
    const bool canSelectRow = currentIndex().isValid() && state() != EditingState && selectionMode() != MultiSelection;
    if (!canSelectRow || selectionModel()->hasSelection())
        return false;
    selectRow(currentIndex().row());
    return true;
}

// Selects the next cell at the right or left that can be edited.
void Grid::selectCellBeside(Direction direction)
{
    const bool hasMoved = selectNextEditableCell(direction);
    // The user hasn't selected this row, so their text must not replace a value: see isCellToFillFunction.
    if (hasMoved && currentRowReason == ReachedAutomatically && !isCellForUserToFill(currentIndex()))
        selectCellToFill();
}

// Space toggles the row's checkbox. Right and Left open and close a branch. Returns false if the key does neither.
bool Grid::handleKeyForRow(int key, const QModelIndex &currentCell)
{
    if (key == Qt::Key_Space) {
        for (int column = 0; column < recordModel->columnCount(); ++column)
            if (toggleCellCheckBox(currentCell.siblingAtColumn(column)))
                return true;
        return false;
    }
    if (recordModel->isTree && key == Qt::Key_Right) {
        expandItem(currentCell.row());
        return true;
    }
    if (recordModel->isTree && key == Qt::Key_Left) {
        closeBranchOrSelectParent(currentCell.row());
        return true;
    }
    return false;
}

void Grid::closeBranchOrSelectParent(int row)
{
    const int parentRow = recordModel->parentRow(row);
    if (recordModel->isOpen(row))
        toggleBranch(row);
    else if (parentRow >= 0)
        selectRow(parentRow);
}

// Selects the next row that begins with the typed text. If there is none, restores the previous selection, because the
// text was meant for something else.
void Grid::keyboardSearch(const QString &text)
{
    const bool continuesSearch =
        timeSinceSearch.isValid() && !timeSinceSearch.hasExpired(QApplication::keyboardInputInterval());
    // Space begins no search, because it has already selected the current row.
    if (!text[0].isPrint() || (text == u" " && !continuesSearch))
        return;
    if (!continuesSearch) {
        searchedText.clear();
        cellBeforeSearch = currentIndex();
        selectionBeforeSearch = selectionModel()->selection();
    }
    searchedText += text;
    timeSinceSearch.start();
    QTableView::keyboardSearch(text);
    const auto foundText = currentIndex().data().toString();
    const bool hasFoundText = foundText.startsWith(searchedText, Qt::CaseInsensitive);
    // If the same letter is typed again, Qt goes to the next row with this letter.
    const bool hasFoundLastLetter = foundText.startsWith(text, Qt::CaseInsensitive);
    if (hasFoundText || hasFoundLastLetter)
        return;
    // If the rows were loaded again during the search, the old selection has become invalid.
    selectionBeforeSearch.removeIf([](const QItemSelectionRange &rows) { return !rows.isValid(); });
    selectionModel()->setCurrentIndex(cellBeforeSearch, QItemSelectionModel::NoUpdate);
    selectionModel()->select(selectionBeforeSearch, QItemSelectionModel::ClearAndSelect);
    TypeAhead::ignoreKeysUntilPause(Language::text("text_refused"));
}

void Grid::contextMenuEvent(QContextMenuEvent *event)
{
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    auto *exportAction = menu->addAction({}, this, [this] { runCatchingErrors(exportFunction); });
    setText(exportAction, "output_to_micro_excel");
    menu->popup(event->globalPos());
}

QItemSelectionModel::SelectionFlags Grid::selectionCommand(const QModelIndex &index, const QEvent *event) const
{
    const bool isOnSelectionCheckBox =
        index.isValid() && recordModel->columns[index.column()].kind == GridColumn::SelectionCheckBox;
    const bool isMouseEvent = dynamic_cast<const QMouseEvent *>(event);
    const bool isPress = event && event->type() == QEvent::MouseButtonPress;
    if (isOnSelectionCheckBox && isPress)
        return QItemSelectionModel::Toggle | QItemSelectionModel::Rows;
    if (isOnSelectionCheckBox && isMouseEvent) // a move or release; the press has already toggled the row
        return QItemSelectionModel::NoUpdate;
    if (!useCtrlKey && isPress) {
        const auto *press = static_cast<const QMouseEvent *>(event);
        const QMouseEvent pressWithoutCtrl(press->type(), press->position(), press->globalPosition(), press->button(),
                                           press->buttons(), press->modifiers() & ~Qt::ControlModifier);
        return QTableView::selectionCommand(index, &pressWithoutCtrl);
    }
    return QTableView::selectionCommand(index, event);
}

// Home and End go to the first and last row, instead of the first and last cell of the current row.
QModelIndex Grid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if (action == MoveHome || action == MoveEnd)
        modifiers |= Qt::ControlModifier; // as Ctrl+Home and Ctrl+End do
    const auto cell = QTableView::moveCursor(action, modifiers);
    // Tab in the last cell would go to the first one, where the user doesn't want to type.
    const bool wrapsAround =
        (action == MoveNext && cell < currentIndex()) || (action == MovePrevious && currentIndex() < cell);
    return wrapsAround ? QModelIndex() : cell;
}

void Grid::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTableView::selectionChanged(selected, deselected);
    horizontalHeader()->viewport()->update(); // its checkbox shows whether all rows are selected
    if (isReplacingRows)
        return;
    isSelectionCausedByRemoval = false;
    Q_EMIT rowSelectionChanged();
}

bool Grid::isColumnShown(int column) const { return !isColumnHidden(column) && recordModel->columns[column].width > 0; }

int Grid::widthOfCaptionAndContent(int column) const
{
    const auto *header = static_cast<const SelectAllHeader *>(horizontalHeader());
    const auto &definition = recordModel->columns[column];
    const bool hasSingleLines = definition.kind == GridColumn::Text; // other content adapts to the width
    const int contentWidth = hasSingleLines ? sizeHintForColumn(column) : Theme::size(definition.width);
    return std::max(header->captionWidth(column), contentWidth);
}

// Whether the column needs at most a quarter more than its default width. If the user has to scroll anyway, such a
// column is shown in full, so that its texts aren't cut off by a few letters.
static bool needsLittleMoreThanDefault(int neededWidth, int defaultWidth)
{
    return neededWidth <= defaultWidth * 5 / 4;
}

// Whether the widths of the columns have to be computed again: if a number is cut off, or if another text is cut off
// although a different column is wider than necessary.
bool Grid::areColumnWidthsOutdated() const
{
    const bool mustUserScroll = horizontalHeader()->length() > viewport()->width();
    bool hasCutText = false, hasSpareWidth = false;
    for (int i = 0; i < recordModel->columnCount(); ++i) {
        if (!isColumnShown(i))
            continue;
        const int neededWidth = widthOfCaptionAndContent(i);
        const int missingWidth = neededWidth - columnWidth(i);
        const int defaultWidth = Theme::size(recordModel->columns[i].width);
        const bool mustBeShownInFull =
            recordModel->isNumberColumn(i) || (mustUserScroll && needsLittleMoreThanDefault(neededWidth, defaultWidth));
        if (missingWidth > 0 && mustBeShownInFull)
            return true;
        hasCutText |= missingWidth > 0;
        hasSpareWidth |= missingWidth < 0;
    }
    return hasCutText && hasSpareWidth;
}

// The width of a column while fitColumnWidths() distributes the available width, and the widths that it should get.
struct Grid::ColumnWidths
{
    int index;
    bool isText;
    int width;
    int extraWidthForNumbers; // by how much `width` exceeds the default width, so that numbers are shown in full
    int neededWidth;          // enough for the caption, the content and typed texts
    int widthWithSortArrow;
    int defaultWidth;
};

Grid::ColumnWidths Grid::measureColumn(int column) const
{
    const auto &definition = recordModel->columns[column];
    const int defaultWidth = Theme::size(definition.width);
    const bool isTextOrNumber = definition.kind == GridColumn::Text;
    const bool isNumber = isTextOrNumber && recordModel->isNumberColumn(column);
    // The user needs space to type a text, even if the cells are still empty.
    const int widthForTyping = definition.createEditor && !isNumber ? defaultWidth : 0;
    const int neededWidth = std::max(widthOfCaptionAndContent(column), widthForTyping);
    const bool isWideNumber = isNumber && neededWidth > defaultWidth;
    // 0 if only the caption is too wide
    const int extraWidthForNumbers = isWideNumber ? std::max(0, sizeHintForColumn(column) - defaultWidth) : 0;
    return {.index = column,
            .isText = isTextOrNumber && !isNumber,
            .width = std::min(defaultWidth, neededWidth) + extraWidthForNumbers,
            .extraWidthForNumbers = extraWidthForNumbers,
            .neededWidth = neededWidth,
            .widthWithSortArrow =
                isTextOrNumber ? std::max(horizontalHeader()->sectionSizeHint(column), neededWidth) : defaultWidth,
            .defaultWidth = defaultWidth};
}

// Returns the column that gets the rest of the available width: the last text column, usually the remark. If there is
// none, returns the last column.
Grid::ColumnWidths *Grid::findColumnForRemainingWidth(QList<ColumnWidths> &columns) const
{
    const auto lastTextColumn = std::find_if(columns.rbegin(), columns.rend(), [this](const ColumnWidths &column) {
        return column.isText || recordModel->columns[column.index].kind == GridColumn::Wrapped;
    });
    return lastTextColumn == columns.rend() ? &columns.last() : &*lastTextColumn;
}

Grid::ColumnWidths *Grid::findWidestTextColumn(QList<ColumnWidths> &columns)
{
    ColumnWidths *widestTextColumn = nullptr;
    for (auto &column : columns)
        if (column.isText && (!widestTextColumn || column.width > widestTextColumn->width))
            widestTextColumn = &column;
    return widestTextColumn;
}

// Widens the columns to one of their widths, such as `neededWidth`, as far as the available width suffices. Begins with
// the columns that lack the least, and subtracts the added widths from `availableWidth`.
void Grid::growColumns(QList<ColumnWidths *> &columns, int ColumnWidths::*targetWidth, int &availableWidth)
{
    const auto missingWidth = [targetWidth](const ColumnWidths *column) {
        return column->*targetWidth - column->width;
    };
    std::stable_sort(columns.begin(), columns.end(),
                     [&](auto *a, auto *b) { return missingWidth(a) < missingWidth(b); });
    for (auto *column : std::as_const(columns)) {
        const int addedWidth = std::clamp(missingWidth(column), 0, std::max(0, availableWidth));
        column->width += addedWidth;
        availableWidth -= addedWidth;
    }
}

// Distributes the available width. Numbers are always shown in full, if necessary at the cost of the widest text
// column. Then each column gets the width that its content needs, beginning with those that lack the least. Then they
// get space for sort arrows, and then their default width. The rest goes to the last text column, usually the remark.
void Grid::fitColumnWidths()
{
    const bool hasSeveralColumns = recordModel->columnCount() >= 2; // Qt stretches a single one
    if (areWidthsSetByUser || isFittingColumns || !hasSeveralColumns)
        return;
    QList<ColumnWidths> columns;
    int availableWidth = viewport()->width(); // negative if the columns are too wide
    int extraWidthForNumbers = 0;
    for (int i = 0; i < recordModel->columnCount(); ++i) {
        if (!isColumnShown(i))
            continue;
        columns.append(measureColumn(i));
        availableWidth -= columns.last().width;
        extraWidthForNumbers += columns.last().extraWidthForNumbers;
    }
    if (columns.isEmpty())
        return;
    auto *columnForRemainingWidth = findColumnForRemainingWidth(columns);
    auto *widestTextColumn = findWidestTextColumn(columns);

    // Makes the widest text column narrower if only the extra width for numbers doesn't fit. If more is missing, the
    // user has to scroll anyway.
    const bool fitsWithoutExtraWidth = availableWidth + extraWidthForNumbers >= 0;
    if (widestTextColumn && fitsWithoutExtraWidth) {
        const int missingWidth = std::max(0, -availableWidth);
        const int maxReduction = widestTextColumn->width / 2;
        const int reduction = std::min(missingWidth, maxReduction);
        widestTextColumn->width -= reduction;
        availableWidth += reduction;
    }
    QList<ColumnWidths *> columnsToGrow;
    for (auto &column : columns)
        columnsToGrow << &column;
    growColumns(columnsToGrow, &ColumnWidths::neededWidth, availableWidth);
    growColumns(columnsToGrow, &ColumnWidths::widthWithSortArrow, availableWidth);
    growColumns(columnsToGrow, &ColumnWidths::defaultWidth, availableWidth);
    const bool mustUserScroll = availableWidth < 0;
    if (mustUserScroll)
        for (auto &column : columns)
            if (needsLittleMoreThanDefault(column.neededWidth, column.defaultWidth))
                column.width = column.neededWidth;
    columnForRemainingWidth->width += std::max(0, availableWidth);

    isFittingColumns = true; // otherwise, connectHeader() might take the new widths for those of the user
    for (const auto &column : std::as_const(columns))
        setColumnWidth(column.index, column.width);
    isFittingColumns = false;
    areColumnsFitted = recordModel->rowCount() > 0; // without rows, only the captions were measured
}

void Grid::resizeEvent(QResizeEvent *event)
{
    QTableView::resizeEvent(event);
    fitColumnWidths();
}

// Adapts the height of the visible rows to their content. Other rows follow when the user scrolls to them, so that a
// long list opens as fast as a short one.
void Grid::fitRowHeights()
{
    if (!hasMultilineCells || recordModel->rowCount() == 0)
        return;
    const int defaultHeight = verticalHeader()->defaultSectionSize();
    const int firstVisibleRow = std::max(0, rowAt(0));
    for (int row = firstVisibleRow; row < recordModel->rowCount(); ++row) {
        if (rowViewportPosition(row) > viewport()->height())
            break;
        if (rowsWithFittedHeight.contains(row))
            continue;
        int height = defaultHeight;
        for (int column = 0; column < recordModel->columnCount(); ++column)
            height = std::max(height, cellDelegate().heightFor(recordModel->index(row, column), columnWidth(column)));
        rowsWithFittedHeight.insert(row);
        setRowHeight(row, height);
    }
}

void Grid::updateGeometries()
{
    QTableView::updateGeometries();
    fitRowHeights();
}

void Grid::scrollContentsBy(int dx, int dy)
{
    QTableView::scrollContentsBy(dx, dy);
    fitRowHeights();
}
