#pragma once

#include "ui/grids/figure_store.h"
#include "ui/grids/record_model.h"
#include "ui/grids/sheet_table.h"
#include "ui/lists/list_query.h"

class FigureModel;

// A sheet whose figures go to the hotel as they are typed, one by one:
//
//     budget = new FigureSheet({
//         .source = [](const QString &year, const ListAnswer &show) {
//             BudgetFacadeService::listBudgetValues("", "", year, "", true, show);
//         },
//         .identity = "itemCode",
//         .names = {{"item", "budget_item", 160}},                       // stay in view
//         .figures = {{"value1", "january"}, {"value2", "february"}},
//         .store = [](const Figure &figure, const Reply<> &stored) {     // figure.sheet is the year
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
class FigureSheet : public SheetTable
{
    Q_OBJECT

public:
    struct Table
    {
        std::function<void(const QString &sheet, const ListAnswer &show)> source;
        RowIdentity identity{};
        QList<GridColumn> names;   // a sum is one of them: its text is worked out from the row
        QList<GridColumn> figures; // as wide as their figures
        FigureStore::Send store;
        FigureStore::Now now = nullptr; // where colleagues may type in the same figures
        bool isRowRecord = false;       // else each figure is one
        // Opens in place of typing; nothing where a figure is typed.
        std::function<std::function<void()>(const QVariant &row, const QByteArray &field)> window{};
        // Why a figure can't be changed, as a text or its key; nothing where it can.
        std::function<QString(const QVariant &row, const QByteArray &field)> refusal{};
        AmountForm form{};
        bool isSigned = false;                   // figures may be below zero
        Qt::Orientation onward = Qt::Horizontal; // where Enter goes
    };
    explicit FigureSheet(const Table &table, QWidget *parent = nullptr);

    // Another sheet, such as another year. It is on screen once its rows are here.
    void load(const QString &sheet);
    // The same rows again, as they are now.
    void reload();
    void clear();

    // What is shown, with what is still on its way.
    QVariantList rows() const;
    // A figure that was worked out, such as the sum of its days. It is stored like a typed one, whatever is shown now.
    void set(const QString &sheet, const QVariant &row, const QByteArray &field, double figure);
    void whenStored(const Reply<QVariantList> &go);

Q_SIGNALS:
    // The sheet's rows are new, or one of the figures is.
    void changed();

protected:
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;

private:
    void fill(const std::shared_ptr<FigureStore> &next);
    void openOrRefuse(const QModelIndex &cell);

    FigureModel *const figures;
    std::shared_ptr<FigureStore> store;
    QString asked;
    std::pair<QVariant, int> place; // the row and column where the user is, also in the next sheet
    Latest latest;
    std::function<void()> afterTyping; // rows that came while a figure was typed
};
