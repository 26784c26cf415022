#pragma once

#include "ui/grids/cell_store.h"
#include "ui/grids/record_model.h"
#include "ui/grids/sheet_table.h"
#include "ui/lists/list_query.h"

class AutoSaveModel;

// A sheet whose figures go to the hotel as they are typed, one by one:
//
//     budget = new AutoSaveSheet({
//         .source = [](const QString &year, const ListCallback &show) {
//             BudgetFacadeService::listBudgetValues("", "", year, "", true, show);
//         },
//         .identity = "itemCode",
//         .names = {{"item", "budget_item", 160}},                       // stay in view
//         .figures = {{"value1", "january"}, {"value2", "february"}},
//         .store = [](const CellValue &figure, const Callback<> &stored) {     // figure.sheet is the year
//             BudgetFacadeService::saveOrUpdateBudget(budgetOf(figure), stored);
//         },
//         .window = [this](const QVariant &item, const QByteArray &month) -> std::function<void()> {
//             if (value(item, "targetCode") != "D")
//                 return {};
//             return [=, this] { openDays(item, month); };
//         },
//     });
//     budget->load("2026");
//
// What can't be stored goes back to the figure before, and is told in passing. A sum is taken once all is stored, also
// when the sheet is closed by then:
//
//     days->whenStored({UserManager::whileLoggedIn(), [](const QVariantList &rows) { setMonth(rows); }});
class AutoSaveSheet : public SheetTable
{
    Q_OBJECT

public:
    struct Table
    {
        std::function<void(const QString &sheet, const ListCallback &show)> source;
        RowIdentity identity{};
        QList<GridColumn> nameColumns;  // a sum is one of them: its text is worked out from the row
        QList<GridColumn> valueColumns; // as wide as their figures
        CellStore::SaveFunction save;
        CellStore::FetchFunction fetchCurrent = nullptr; // where colleagues may type in the same figures
        bool isRecordPerRow = false;                     // else each figure is one
        // Opens in place of typing; nothing where a figure is typed.
        std::function<std::function<void()>(const QVariant &row, const QByteArray &field)> editorFor{};
        // Why a figure can't be changed, as a text or its key; nothing where it can.
        std::function<QString(const QVariant &row, const QByteArray &field)> lockReason{};
        AmountFormat amountFormat{};
        bool allowsNegative = false;                     // figures may be below zero
        Qt::Orientation enterDirection = Qt::Horizontal; // where Enter goes
    };
    explicit AutoSaveSheet(const Table &table, QWidget *parent = nullptr);

    // Another sheet, such as another year. It is on screen once its rows are here.
    void load(const QString &sheet);
    // The same rows again, as they are now.
    void reload();
    void clear();

    // What is shown, with what is still on its way.
    QVariantList rows() const;
    // A figure that was worked out, such as the sum of its days. It is stored like a typed one, whatever is shown now.
    void set(const QString &sheet, const QVariant &row, const QByteArray &field, double figure);
    void notifyWhenSaved(const Callback<QVariantList> &go);

Q_SIGNALS:
    // The sheet's rows are new, or one of the figures is.
    void changed();

protected:
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;

private:
    void showStore(const std::shared_ptr<CellStore> &next);
    void openEditorOrExplain(const QModelIndex &cell);

    AutoSaveModel *const cells;
    std::shared_ptr<CellStore> store;
    QString requestedSheet;
    std::pair<QVariant, int> lastCell; // the row and column where the user is, also in the next sheet
    StaleReplyFilter latest;
    std::function<void()> showAfterTyping; // rows that came while a figure was typed
};
