#pragma once

#include "ui/grids/cell_store.h"
#include "ui/grids/record_model.h"
#include "ui/grids/sheet_table.h"
#include "ui/lists/list_query.h"

class AutoSaveSheetModel;

// A table of numbers, like a spreadsheet, that saves each value as soon as the user has entered it:
//
//     budget = new AutoSaveSheet({
//         .source = [](const QString &year, const ListCallback &show) { fetchBudget(year, show); },
//         .identity = "itemCode",
//         .fixedColumns = {{"item", "budget_item", 160}}, // stay visible
//         .valueColumns = {{"value1", "january"}, {"value2", "february"}},
//         .save = [](const CellValue &cell, const Callback<> &saved) { // cell.sheetName is the year
//             BudgetFacadeService::saveOrUpdateBudget(budgetOf(cell), saved);
//         },
//         // A budget that is planned by the day is entered in another window.
//         .canEditInCell = [](const QVariant &item, const QByteArray &month) { return !isPlannedByDay(item); },
//         .openExternalEditor = [this](const QVariant &item, const QByteArray &month) { openDays(item, month); },
//     });
//     budget->load("2026");
//
// If a value can't be saved, the previous one is shown again, and a toast tells the user. To compute a total from the
// values, wait until all of them are saved. The callback is called even if the sheet has been closed meanwhile:
//
//     days->runWhenAllSaved({UserManager::sessionContext(), [](const QVariantList &rows) { setMonth(rows); }});
class AutoSaveSheet : public SheetTable
{
    Q_OBJECT

public:
    // Describes a sheet, as in the example above.
    struct Table
    {
        // Fetches the rows of the sheet with this name, for example those of a year, and passes them to `show`.
        std::function<void(const QString &sheetName, const ListCallback &show)> source;
        RowIdentityFunction identity{};
        QList<GridColumn> fixedColumns; // the columns at the left, which stay visible and can't be edited
        QList<GridColumn> valueColumns; // the columns with the values; their width depends on the content
        CellStore::SaveFunction save; // a function that captures nothing, because it may run after the screen is closed
        // Optional; fetches the current value before saving, in case a colleague has changed it.
        CellStore::FetchCurrentValueFunction fetchCurrentValue = nullptr;
        // Whether the server stores a whole row as one record. Then the values of a row are saved one after another.
        bool isRecordPerRow = false;
        // Optional. Returns whether the user can type the value in its cell. By default, that is possible for all
        // values.
        std::function<bool(const QVariant &row, const QByteArray &field)> canEditInCell{};
        // Optional. Called when the user tries to edit a value that can't be edited in its cell.
        std::function<void(const QVariant &row, const QByteArray &field)> openExternalEditor{};
        AmountFormat amountFormat{};
        bool allowsNegative = false;
        Qt::Orientation enterDirection = Qt::Horizontal; // the direction in which Enter moves to the next cell
    };
    explicit AutoSaveSheet(const Table &table, QWidget *parent = nullptr);

    // Loads the sheet with this name, for example that of another year, and shows its values when they arrive.
    void load(const QString &sheetName);
    void reload();

    // Returns the shown rows, including values that aren't saved yet.
    QVariantList rows() const;
    // Sets and saves a value that the program has computed, for example the total of a month. The sheet doesn't have to
    // be the shown one.
    void saveComputedValue(const QString &sheetName, const QVariant &row, const QByteArray &field, double number);
    void runWhenAllSaved(const Callback<QVariantList> &then);

Q_SIGNALS:
    void changed(); // other values are shown

protected:
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;

private:
    std::shared_ptr<CellStore> findOrCreateCellStore(const QString &sheetName) const;
    void handleLoadedRows(const std::shared_ptr<CellStore> &newStore, const QVariantList &rows,
                          int savedCountAtRequest);
    // Shows the values of another store, or none if `newStore` is null.
    void showCellStore(const std::shared_ptr<CellStore> &newStore);
    // A step of showCellStore(): follows the changes of another store, but doesn't show its rows yet.
    void replaceCellStore(const std::shared_ptr<CellStore> &newStore);
    void openExternalEditor(const QModelIndex &cell);
    void goToRowOfFixedCell(const QModelIndex &clickedCell);

    AutoSaveSheetModel *const cellModel;
    std::shared_ptr<CellStore> cellStore; // has the shown values; null until they are loaded
    QString requestedSheetName;           // null before the first load()
    // The current cell. When another sheet is shown, the same cell becomes the current one again.
    struct
    {
        QVariant row; // invalid if there was no current cell yet
        int column = 0;
    } currentCellToRestore;
    StaleReplyFilter latestLoadRequest;
    std::function<void()> callbackToShowDeferredRows; // shows rows that have arrived while the user was typing
};
