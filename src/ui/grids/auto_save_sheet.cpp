#include "ui/grids/auto_save_sheet.h"

#include "ui/forms/field_error.h"
#include "ui/theme/texts.h"

#include <QScrollBar>

// The model with the shown rows. Passes a value that the user has typed to the CellStore, which saves it and tells the
// sheet what to show.
class AutoSaveSheetModel : public RecordModel
{
public:
    explicit AutoSaveSheetModel(const AutoSaveSheet::Table &table)
        : table(table)
    {
        identity = table.identity;
        setColumns(table.fixedColumns + table.valueColumns);
    }

    bool isValueCell(const QModelIndex &cell) const
    {
        return cell.isValid() && cell.column() >= table.fixedColumns.size();
    }
    const QByteArray &field(const QModelIndex &cell) const { return columns[cell.column()].field; }
    bool hasUnsavedValue(const QModelIndex &cell) const
    {
        return cellStore && isValueCell(cell) && cellStore->hasUnsavedValue(row(cell.row()), field(cell));
    }
    bool canEditInCell(const QModelIndex &cell) const
    {
        return !table.canEditInCell || table.canEditInCell(row(cell.row()), field(cell));
    }

    Qt::ItemFlags flags(const QModelIndex &cell) const override
    {
        auto flags = RecordModel::flags(cell) & ~Qt::ItemIsEditable;
        if (isValueCell(cell) && canEditInCell(cell))
            flags |= Qt::ItemIsEditable;
        return flags;
    }

    QVariant data(const QModelIndex &cell, int role) const override
    {
        if (isValueCell(cell) && role == Qt::TextAlignmentRole)
            return int(Qt::AlignRight | Qt::AlignVCenter);
        if (role == Qt::BackgroundRole && hasUnsavedValue(cell))
            return QBrush(Theme::colour(Theme::WarningPale));
        return RecordModel::data(cell, role);
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        const bool isValueColumn = orientation == Qt::Horizontal && section >= table.fixedColumns.size();
        if (isValueColumn && role == Qt::TextAlignmentRole)
            return int(Qt::AlignRight | Qt::AlignVCenter);
        return RecordModel::headerData(section, orientation, role);
    }

    // Passes the typed value to the store, whose signal valueChanged() then updates the cell. An empty text means zero.
    // Returns false if the value is invalid, so that the table refuses it with a message.
    bool setData(const QModelIndex &cell, const QVariant &value, int role) override
    {
        if (role != Qt::EditRole || !isValueCell(cell) || !cellStore)
            return false;
        if (value.toDouble() < 0 && !table.allowsNegative)
            return false;
        auto changedRow = row(cell.row());
        const auto oldValue = ::value(changedRow, field(cell));
        writeValueToRow(changedRow, field(cell), value.toDouble());
        if (oldValue != ::value(changedRow, field(cell)))
            cellStore->enqueueSave(
                {cellStore->sheetName, changedRow, field(cell), cellDisplayName(changedRow, field(cell))});
        return true;
    }

    // Writes a value to a row. It gets the same type as the old value, because the server sends some values as texts
    // and others as numbers.
    void writeValueToRow(QVariant &row, const QByteArray &field, double number) const
    {
        const auto text = formatAmount(Num(number).toString(), table.amountFormat); // a Num is printed without exponent
        ::setValue(row, field, hasNumericType(::value(row, field)) ? QVariant(text.toDouble()) : QVariant(text));
    }

    // Returns the names of the cell's row and column, for messages: "Room revenue January".
    QString cellDisplayName(const QVariant &row, const QByteArray &field) const
    {
        QStringList nameParts;
        // The row's name is in the last fixed column that isn't computed, as a total is.
        for (int column = int(table.fixedColumns.size()) - 1; column >= 0; --column) {
            const bool isComputed = bool(table.fixedColumns[column].text);
            if (!isComputed) {
                nameParts += text(row, column);
                break;
            }
        }
        for (const auto &column : table.valueColumns)
            if (column.field == field)
                nameParts += captionWithoutColon(column.title);
        return nameParts.join(u' ');
    }

    const AutoSaveSheet::Table table;
    CellStore *cellStore = nullptr; // belongs to the AutoSaveSheet
};

static QList<int> widthsOf(const QList<GridColumn> &columns)
{
    QList<int> widths;
    for (const auto &column : columns)
        widths += column.width;
    return widths;
}

AutoSaveSheet::AutoSaveSheet(const Table &table, QWidget *parent)
    : SheetTable(new AutoSaveSheetModel(table), widthsOf(table.fixedColumns), parent)
    , cellModel(static_cast<AutoSaveSheetModel *>(model()))
{
    cellModel->setParent(this); // it was created before this object could own it
    amountFormat = table.amountFormat;
    enterDirection = table.enterDirection;
    connect(this, &SheetTable::readOnlyEditAttempted, this, &AutoSaveSheet::openExternalEditor);
    connect(cellModel, &RecordModel::dataChanged, this, &AutoSaveSheet::changed);
    connect(cellModel, &RecordModel::modelReset, this, &AutoSaveSheet::changed);
    if (fixedColumnsTable)
        connect(fixedColumnsTable, &QTableView::clicked, this, &AutoSaveSheet::goToRowOfFixedCell);
}

// Called when the user clicks one of the fixed columns. Goes to the clicked row, and stays in the current column.
void AutoSaveSheet::goToRowOfFixedCell(const QModelIndex &clickedCell)
{
    if (focusFirstInvalidField(viewport()))
        return; // the user has to correct the text first
    const int firstValueColumn = int(cellModel->table.fixedColumns.size());
    const int column = std::max(currentIndex().column(), firstValueColumn);
    setCurrentIndex(cellModel->index(clickedCell.row(), column));
    setFocus();
}

void AutoSaveSheet::load(const QString &sheetName)
{
    requestedSheetName = sheetName;
    // Until the new sheet is loaded, nothing is shown. Otherwise, the user might take the values of the previous sheet
    // for the new ones. Only while the user is typing in a cell, the previous sheet stays. A cell that is open because
    // they have left an invalid text in it doesn't count.
    const bool isUserTyping = state() == EditingState && !isUnfocusedInvalidCellOpen(this);
    if (cellStore && cellStore->sheetName != sheetName && !isUserTyping)
        showCellStore(nullptr); // shows no rows
    const auto newStore = findOrCreateCellStore(sheetName);
    const int savedCountAtRequest = newStore->savedValueCount(); // the reply may lack values that are saved from now on
    const auto handleReply = [=, this](const Container &answer) {
        handleLoadedRows(newStore, answer.results, savedCountAtRequest);
    };
    const auto handleLatestReply = latestLoadRequest(handleReply); // ignores the replies to earlier requests
    cellModel->table.source(sheetName, Callback<Container>(this, handleLatestReply));
}

std::shared_ptr<CellStore> AutoSaveSheet::findOrCreateCellStore(const QString &sheetName) const
{
    const auto &table = cellModel->table;
    return CellStore::findOrCreateForSheet(sheetName, table.save, table.fetchCurrentValue, table.identity,
                                           table.isRecordPerRow);
}

// Shows the rows. If a cell editor is open, they are shown later, because replacing the rows now would close the editor
// and discard its text.
void AutoSaveSheet::handleLoadedRows(const std::shared_ptr<CellStore> &newStore, const QVariantList &rows,
                                     int savedCountAtRequest)
{
    const auto showLoadedRows = [=, this] {
        newStore->setLoadedRows(rows, savedCountAtRequest);
        showCellStore(newStore);
    };
    // The user has left an invalid text in the previous sheet. It may be discarded.
    const bool isTextObsolete = cellStore != newStore && isUnfocusedInvalidCellOpen(this);
    if (state() == EditingState && !isTextObsolete)
        callbackToShowDeferredRows = showLoadedRows;
    else
        showLoadedRows();
}

void AutoSaveSheet::reload()
{
    const bool wasLoadRequested = !requestedSheetName.isNull();
    if (wasLoadRequested)
        load(requestedSheetName);
}

void AutoSaveSheet::showCellStore(const std::shared_ptr<CellStore> &newStore)
{
    if (const auto cell = currentIndex(); cell.isValid())
        currentCellToRestore = {cellModel->row(cell.row()), cell.column()};
    const int scrollPosition = verticalScrollBar()->value();
    if (cellStore != newStore)
        replaceCellStore(newStore);
    cellModel->setRows(newStore ? newStore->allRowsIncludingPendingValues() : QVariantList());
    if (currentCellToRestore.row.isValid() && cellModel->rowCount() > 0) {
        // If the row doesn't exist any more, the first one becomes the current row.
        const int rowNumber = std::max(0, cellModel->findRowWithSameKey(currentCellToRestore.row));
        setCurrentIndex(cellModel->index(rowNumber, currentCellToRestore.column));
    } else {
        selectFirstCell();
    }
    verticalScrollBar()->setValue(scrollPosition);
}

void AutoSaveSheet::replaceCellStore(const std::shared_ptr<CellStore> &newStore)
{
    if (cellStore)
        cellStore->disconnect(this);
    if (newStore) {
        connect(newStore.get(), &CellStore::valueChanged, this, [this](const QVariant &row, const QByteArray &field) {
            if (const int rowNumber = cellModel->findRowWithSameKey(row); rowNumber >= 0)
                cellModel->setValue(rowNumber, field, value(row, field));
        });
        connect(newStore.get(), &CellStore::saveReplyLost, this, &AutoSaveSheet::reload);
    }
    cellStore = newStore;
    cellModel->cellStore = newStore.get();
}

QVariantList AutoSaveSheet::rows() const { return cellModel->rows(); }

void AutoSaveSheet::saveComputedValue(const QString &sheetName, const QVariant &row, const QByteArray &field,
                                      double number)
{
    auto changedRow = row;
    cellModel->writeValueToRow(changedRow, field, number);
    findOrCreateCellStore(sheetName)->enqueueSave(
        {sheetName, changedRow, field, cellModel->cellDisplayName(row, field)});
}

void AutoSaveSheet::runWhenAllSaved(const Callback<QVariantList> &then)
{
    if (cellStore)
        cellStore->runWhenAllSaved(then);
    else
        then({});
}

void AutoSaveSheet::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint)
{
    SheetTable::closeEditor(editor, hint);
    const auto showDeferredRows = std::exchange(callbackToShowDeferredRows, {});
    if (showDeferredRows)
        showDeferredRows();
}

// Called when the user tries to type in a cell that can't be edited.
void AutoSaveSheet::openExternalEditor(const QModelIndex &cell)
{
    const auto &open = cellModel->table.openExternalEditor;
    if (open && !cellModel->canEditInCell(cell))
        runCatchingErrors([&] { open(cellModel->row(cell.row()), cellModel->field(cell)); });
}
