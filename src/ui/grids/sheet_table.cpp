#include "ui/grids/sheet_table.h"

#include "base/text/language.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_error.h"
#include "ui/grids/grid_delegate.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/toast.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QScrollBar>

// Paints the cells of a sheet and creates the editors for their values.
class SheetDelegate : public GridDelegate
{
public:
    explicit SheetDelegate(SheetTable *sheet)
        : GridDelegate(sheet, TableDensity::Sheet)
        , sheet(sheet)
    {}

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        auto *input = new NumericTextinput(sheet->amountFormat, parent);
        input->setFrame(false);
        connect(input, &QLineEdit::textEdited, sheet, &SheetTable::uncommittedInputChanged);
        return input;
    }

    void setModelData(QWidget *editor, QAbstractItemModel *, const QModelIndex &) const override
    {
        const auto *input = static_cast<QLineEdit *>(editor);
        if (const auto error = errorAfterLeavingField(editor); !error.isEmpty())
            showFieldHint(sheet, error); // the cell keeps its old value
        else if (input->isModified())
            sheet->writeNumberToCells(sheet->cellsReceivingTypedValue, input->text());
    }

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        // If the user has opened the cell by typing a new value, Left and Right go to the next cell. If they edit the
        // existing value, these keys move the cursor.
        auto *input = qobject_cast<QLineEdit *>(object);
        const bool isNewValue = input && input->property("isOpenedByTyping").toBool();
        const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
        const bool isLeftOrRight =
            key && key->modifiers() == Qt::NoModifier && (key->key() == Qt::Key_Left || key->key() == Qt::Key_Right);
        if (!isNewValue || !isLeftOrRight)
            return GridDelegate::eventFilter(object, event);
        if (focusFirstInvalidField(sheet->viewport()))
            return true;
        Q_EMIT commitData(input);
        Q_EMIT closeEditor(input, NoHint);
        QKeyEvent keyForSheet(key->type(), key->key(), key->modifiers());
        QCoreApplication::sendEvent(sheet, &keyForSheet); // goes to the next cell
        return true;
    }

private:
    SheetTable *sheet;
};

static QTableView *createFixedColumnsTable(SheetTable *sheet, QAbstractItemModel *model)
{
    auto *fixedTable = new QTableView(sheet);
    applyGridStyle(fixedTable, TableDensity::Sheet);
    // As high as that of the sheet. The header from applyGridStyle() is more than twice as high.
    fixedTable->setHorizontalHeader(new GridHeader(fixedTable, TableDensity::Normal));
    fixedTable->setModel(model);
    fixedTable->setFocusPolicy(Qt::NoFocus);
    fixedTable->setSelectionMode(QAbstractItemView::NoSelection);
    fixedTable->setEditTriggers(QAbstractItemView::NoEditTriggers);
    fixedTable->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    fixedTable->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    fixedTable->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    fixedTable->horizontalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    auto *fixedScrollBar = fixedTable->verticalScrollBar(), *sheetScrollBar = sheet->verticalScrollBar();
    QObject::connect(fixedScrollBar, &QScrollBar::valueChanged, sheetScrollBar, &QScrollBar::setValue);
    QObject::connect(sheetScrollBar, &QScrollBar::valueChanged, fixedScrollBar, &QScrollBar::setValue);
    return fixedTable;
}

SheetTable::SheetTable(QAbstractItemModel *model, const QList<int> &fixedWidths, QWidget *parent)
    : QTableView(parent)
    , fixedColumnsTable(fixedWidths.isEmpty() ? nullptr : createFixedColumnsTable(this, model))
{
    applyGridStyle(this, TableDensity::Sheet);
    delete itemDelegate(); // a GridDelegate, which applyGridStyle() has created
    setHorizontalHeader(new GridHeader(this, TableDensity::Normal)); // lower than the header from applyGridStyle()
    setItemDelegate(new SheetDelegate(this));
    setModel(model);
    horizontalHeader()->setStretchLastSection(false);
    horizontalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    setSelectionBehavior(SelectItems);
    setSelectionMode(ContiguousSelection);
    setEditTriggers(AnyKeyPressed | EditKeyPressed | DoubleClicked);
    setVerticalScrollMode(ScrollPerPixel);
    TypeAhead::protectAmountField(this); // accepts only numbers that were typed here from the first digit

    verticalHeader()->show(); // with the names of the rows, or as space for the fixed columns: see updateFixedColumns()
    verticalHeader()->setFont(Theme::font(Theme::Secondary));
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    const auto updateColumns = [this, fixedWidths] {
        updateFixedColumns(fixedWidths);
        fitColumnWidthsToContent();
    };
    connect(model, &QAbstractItemModel::modelReset, this, updateColumns);
    // If a new value is too long for its column, the column gets wider. It never gets narrower, because that would be
    // distracting while the user is typing.
    connect(model, &QAbstractItemModel::dataChanged, this, [this](const QModelIndex &from, const QModelIndex &to) {
        for (int column = from.column(); column <= to.column(); ++column)
            if (!isColumnHidden(column))
                setColumnWidth(column, std::max(columnWidth(column), sizeHintForColumn(column)));
    });
    connect(horizontalHeader(), &QHeaderView::sectionClicked, this, &SheetTable::headerClicked);
    if (fixedColumnsTable)
        connect(fixedColumnsTable->horizontalHeader(), &QHeaderView::sectionClicked, this, &SheetTable::headerClicked);
    updateColumns();
}

// The fixed columns are a separate table. It lies on top of the row headers, which only reserve the space for it.
void SheetTable::updateFixedColumns(const QList<int> &fixedWidths)
{
    for (int column = 0; column < model()->columnCount(); ++column)
        setColumnHidden(column, column < fixedWidths.size());
    if (!fixedColumnsTable)
        return;
    int totalWidth = 0;
    for (int column = 0; column < model()->columnCount(); ++column) {
        const bool isFixed = column < fixedWidths.size();
        fixedColumnsTable->setColumnHidden(column, !isFixed);
        if (isFixed) {
            fixedColumnsTable->setColumnWidth(column, Theme::size(fixedWidths[column]));
            totalWidth += fixedColumnsTable->columnWidth(column);
        }
    }
    verticalHeader()->setFixedWidth(totalWidth);
}

void SheetTable::fitColumnWidthsToContent()
{
    horizontalHeader()->setResizeContentsPrecision(0); // only the visible rows determine the widths of the columns
    const int minimumWidth = Theme::size(64);
    for (int column = 0; column < model()->columnCount(); ++column)
        if (!isColumnHidden(column))
            setColumnWidth(column, std::max({minimumWidth, horizontalHeader()->sectionSizeHint(column),
                                             sizeHintForColumn(column)}));
}

void SheetTable::updateGeometries()
{
    QTableView::updateGeometries();
    if (!fixedColumnsTable)
        return;
    // The fixed columns cover the row headers and the corner above them.
    const auto rowHeaders = verticalHeader()->geometry();
    const int headerTop = horizontalHeader()->geometry().top();
    fixedColumnsTable->setGeometry(rowHeaders.left(), headerTop, rowHeaders.width(),
                                   rowHeaders.bottom() + 1 - headerTop);
}

void SheetTable::selectFirstCell()
{
    int column = 0;
    while (isColumnHidden(column))
        ++column;
    if (const auto first = model()->index(0, column); first.isValid())
        setCurrentIndex(first);
}

void SheetTable::selectRows(int from, int to)
{
    if (!currentIndex().isValid())
        return;
    const auto previousSelection = selectionModel()->selection();
    int leftColumn = currentIndex().column(), rightColumn = leftColumn;
    for (const auto &range : previousSelection) {
        leftColumn = std::min(leftColumn, range.left());
        rightColumn = std::max(rightColumn, range.right());
    }
    const auto firstCell = model()->index(std::max(0, from), leftColumn);
    const auto lastCell = model()->index(std::min(model()->rowCount() - 1, to), rightColumn);
    selectionModel()->select({firstCell, lastCell}, QItemSelectionModel::ClearAndSelect);
    setFocus();
}

bool SheetTable::hasUncommittedInput() const
{
    const auto *input = qobject_cast<QLineEdit *>(indexWidget(editedCell));
    return state() == EditingState && input && input->isModified();
}

QString SheetTable::itemIdAt(QPoint position) const
{
    const auto cell = indexAt(position);
    if (!cell.isValid())
        return {};
    // After other data was loaded, the same column may have another caption.
    const auto caption = model()->headerData(cell.column(), Qt::Horizontal).toString();
    return QString::number(cell.row()) + caption;
}

bool SheetTable::writeNumber(const QModelIndex &cell, const QString &text)
{
    const bool isReadOnly = editTriggers() == NoEditTriggers;
    if (!cell.isValid() || isReadOnly || !(model()->flags(cell) & Qt::ItemIsEditable))
        return false;
    if (text.isEmpty()) {
        const QVariant noValue;
        return model()->setData(cell, noValue);
    }
    // A value that was copied from another program may have more decimals, and is rounded.
    auto formatWithMoreDecimals = amountFormat;
    formatWithMoreDecimals.floatFigure = 9; // the number of decimals
    const auto number = normalizeTypedAmount(text, formatWithMoreDecimals);
    if (!number)
        return false;
    const double roundedNumber = formatAmount(*number, amountFormat).toDouble();
    return model()->setData(cell, roundedNumber);
}

void SheetTable::writeNumberToCells(const QModelIndexList &cells, const QString &text)
{
    bool areAllWritten = true;
    for (const auto &cell : cells)
        areAllWritten &= writeNumber(cell, text);
    if (!areAllWritten)
        showRejectedValueToast(text);
}

void SheetTable::showRejectedValueToast(const QString &text)
{
    showToast(Language::text("sheet_refused", text), ToastKind::Error);
}

void SheetTable::copyFirstSelectedRowDown()
{
    const auto selection = selectionModel()->selection();
    if (selection.isEmpty())
        return;
    const auto &range = selection.first();
    const bool isSingleRow = range.height() == 1;
    const int sourceRow = isSingleRow ? range.top() - 1 : range.top();
    for (int column = range.left(); column <= range.right(); ++column) {
        const auto number = model()->index(sourceRow, column).data().toString();
        if (number.isEmpty()) // also if there is no row above the selected one
            continue;
        for (int row = sourceRow + 1; row <= range.bottom(); ++row)
            writeNumber(model()->index(row, column), number);
    }
}

void SheetTable::copy() const
{
    QString text;
    const auto selection = selectionModel()->selection();
    for (const auto &range : selection)
        for (int row = range.top(); row <= range.bottom(); ++row) {
            QStringList cellTexts;
            for (int column = range.left(); column <= range.right(); ++column)
                cellTexts += model()->index(row, column).data().toString();
            text += cellTexts.join(u'\t') + u'\n';
        }
    QApplication::clipboard()->setText(text);
}

// Pastes a table from the clipboard, beginning at the first selected cell. Empty cells of that table change nothing. If
// the clipboard contains a single value, it is written to all selected cells.
void SheetTable::paste()
{
    const auto selection = selectionModel()->selection();
    if (selection.isEmpty())
        return;
    auto clipboardLines = QApplication::clipboard()->text().remove(u'\r').split(u'\n');
    if (clipboardLines.last().isEmpty()) // the text ended with a line break
        clipboardLines.removeLast();
    const bool isSingleValue = clipboardLines.size() == 1 && !clipboardLines[0].contains(u'\t');
    if (isSingleValue) {
        writeNumberToCells(selectedIndexes(), clipboardLines[0].trimmed());
        return;
    }
    const int firstRow = selection.first().top(), firstColumn = selection.first().left();
    QStringList rejectedTexts;
    for (int line = 0; line < clipboardLines.size(); ++line) {
        const auto cellTexts = clipboardLines[line].split(u'\t');
        for (int i = 0; i < cellTexts.size(); ++i) {
            const auto text = cellTexts[i].trimmed();
            if (!text.isEmpty() && !writeNumber(model()->index(firstRow + line, firstColumn + i), text))
                rejectedTexts += text;
        }
    }
    constexpr int maxShownTexts = 5;
    if (rejectedTexts.size() > maxShownTexts)
        showRejectedValueToast(rejectedTexts.first(maxShownTexts).join(", ") + u'…');
    else if (!rejectedTexts.isEmpty())
        showRejectedValueToast(rejectedTexts.join(", "));
}

bool SheetTable::edit(const QModelIndex &index, EditTrigger trigger, QEvent *event)
{
    // False for a simple click, for example: Qt calls this function, but the cell isn't opened.
    const bool canTriggerEdit = trigger & editTriggers();
    const bool isTyping = canTriggerEdit && trigger == AnyKeyPressed;
    // Qt reports AnyKeyPressed only for keys with a text.
    if (isTyping && !static_cast<QKeyEvent *>(event)->text().at(0).isPrint())
        return false;
    if (canTriggerEdit && index.isValid() && !(model()->flags(index) & Qt::ItemIsEditable)) {
        Q_EMIT readOnlyEditAttempted(index);
        // The screen may have opened a dialog after the first digit. The rest of the number isn't meant for it.
        const bool hasDialogOpened = !hasFocus();
        if (isTyping && hasDialogOpened)
            TypeAhead::ignoreKeysUntilPause(Language::text("keys_unread"));
        return false;
    }
    const auto selected = selectedIndexes();
    if (canTriggerEdit && state() != EditingState) {
        editedCell = index;
        cellsReceivingTypedValue = selected.contains(index) ? selected : QModelIndexList{index};
    }
    const bool hasOpened = QTableView::edit(index, trigger, event);
    auto *editor = indexWidget(index);
    if (hasOpened && editor && trigger == AnyKeyPressed)
        editor->setProperty("isOpenedByTyping", true);
    return hasOpened;
}

// Disables input methods, because they would convert typed digits to other characters, for example to Bopomofo.
QVariant SheetTable::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return query == Qt::ImEnabled ? false : QTableView::inputMethodQuery(query);
}

void SheetTable::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint)
{
    const bool isOnlyCellEdited = cellsReceivingTypedValue.size() == 1 && currentIndex() == editedCell;
    const bool isCancelled = hint == QAbstractItemDelegate::RevertModelCache;
    // With NoHint, Qt doesn't go to another cell itself.
    QTableView::closeEditor(editor, isCancelled ? hint : QAbstractItemDelegate::NoHint);
    if (isOnlyCellEdited) // otherwise, several cells stay selected, or the user has gone to another one
        selectCellAfterEditing(hint);
    Q_EMIT uncommittedInputChanged();
}

void SheetTable::selectCellAfterEditing(QAbstractItemDelegate::EndEditHint hint)
{
    switch (hint) {
    case QAbstractItemDelegate::SubmitModelCache: // Enter
        moveCurrentCell(enterDirection, Forward);
        break;
    case QAbstractItemDelegate::EditNextItem: // Tab
        moveCurrentCell(Qt::Horizontal, Forward);
        break;
    case QAbstractItemDelegate::EditPreviousItem: // Shift+Tab
        moveCurrentCell(Qt::Horizontal, Backward);
        break;
    default:
        break;
    }
}

// Moves to the next or previous cell. At the end of a row, moves on to the next row. Returns false if there is no
// further cell.
bool SheetTable::moveCurrentCell(Qt::Orientation direction, Step step)
{
    int row = currentIndex().row(), column = currentIndex().column();
    if (direction == Qt::Vertical) {
        row += step; // after the last row, there is no further cell
    } else {
        column += step;
        const bool isInsideRow = column >= 0 && column < model()->columnCount() && !isColumnHidden(column);
        if (!isInsideRow) {
            row += step;
            column = step == Forward ? 0 : model()->columnCount() - 1;
            while (column < model()->columnCount() && isColumnHidden(column)) // the fixed columns at the left
                ++column;
        }
    }
    const auto nextCell = model()->index(row, column);
    if (nextCell.isValid())
        setCurrentIndex(nextCell);
    return nextCell.isValid();
}

// Extends the selection to this cell, for Shift with a click or an arrow key. Qt's own function would begin at a wrong
// cell if the user has moved with Enter before.
void SheetTable::extendSelectionTo(const QModelIndex &cell)
{
    const auto selection = selectionModel()->selection();
    if (selection.isEmpty() || !cell.isValid())
        return;
    // The current cell is a corner of the selection. The opposite corner doesn't move.
    const auto &range = selection.first();
    const int oppositeRow = currentIndex().row() == range.top() ? range.bottom() : range.top();
    const int oppositeColumn = currentIndex().column() == range.left() ? range.right() : range.left();
    const auto oppositeCorner = model()->index(oppositeRow, oppositeColumn);
    selectionModel()->setCurrentIndex(cell, QItemSelectionModel::NoUpdate);
    selectionModel()->select({oppositeCorner, cell}, QItemSelectionModel::ClearAndSelect);
}

void SheetTable::keyPressEvent(QKeyEvent *event)
{
    static const QHash<int, CursorAction> moves{{Qt::Key_Up, MoveUp},         {Qt::Key_Down, MoveDown},
                                                {Qt::Key_Left, MoveLeft},     {Qt::Key_Right, MoveRight},
                                                {Qt::Key_PageUp, MovePageUp}, {Qt::Key_PageDown, MovePageDown},
                                                {Qt::Key_Home, MoveHome},     {Qt::Key_End, MoveEnd}};
    const bool canExtendSelection = event->modifiers() == Qt::ShiftModifier && selectionMode() == ContiguousSelection;
    if (canExtendSelection && moves.contains(event->key())) {
        extendSelectionTo(moveCursor(moves[event->key()], Qt::NoModifier));
        return;
    }
    if (event->matches(QKeySequence::Copy)) {
        copy();
        return;
    }
    if (event->matches(QKeySequence::Paste)) {
        paste();
        return;
    }
    if (state() == EditingState) {
        QTableView::keyPressEvent(event);
        return;
    }
    switch (event->key()) {
    case Qt::Key_Delete:
    case Qt::Key_Backspace:
        for (const auto cells = selectedIndexes(); const auto &cell : cells)
            writeNumber(cell, {}); // clears the cell
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        moveCurrentCell(enterDirection, Forward);
        return;
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        if (!moveCurrentCell(Qt::Horizontal, event->key() == Qt::Key_Tab ? Forward : Backward))
            event->ignore(); // there is no next cell, so the focus moves out of the sheet
        return;
    default:
        QTableView::keyPressEvent(event);
    }
}

void SheetTable::mousePressEvent(QMouseEvent *event)
{
    const auto previousCell = currentIndex();
    if (event->modifiers() == Qt::ShiftModifier && selectionMode() == ContiguousSelection) {
        extendSelectionTo(indexAt(event->position().toPoint()));
        return;
    }
    QTableView::mousePressEvent(event);
    const bool isClickedAgain = previousCell.isValid() && indexAt(event->position().toPoint()) == previousCell;
    if (isClickedAgain) // otherwise, currentChanged() has emitted the signal
        Q_EMIT cellSelected(previousCell);
}

void SheetTable::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    horizontalHeader()->viewport()->update();
    if (current.isValid())
        Q_EMIT cellSelected(current);
}
