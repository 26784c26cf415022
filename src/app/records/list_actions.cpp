#include "app/records/list_actions.h"

// What is done by these adds a row, which somebody goes on with.
static const QSet<QString> adds{"add_label", "invoice_new"};

void ActionList::actOn(Grid *grid, const char *picked)
{
    askAbout(grid);
    connect(grid, &Grid::rowsSelected, this, &ActionList::refresh);
    if (picked)
        connect(grid, &Grid::picked, this, [this, picked] { run(picked); });
    connect(this, &ActionList::done, grid, [grid] {
        if (auto *place = grid->hasFocus() ? OCContainer::around(grid) : nullptr)
            place->restOn(grid);
    });
}

void ActionList::actOn(ListView *list, const char *picked)
{
    actOn(list->grid, picked);
    connect(this, &ActionList::done, list,
            [this, list](const QString &caption) { list->followChange(!isInDoubt, adds.contains(caption)); });
}

// GCC 12 calls it where rows of actions leave a rule out, and forgets to make it.
template std::function<bool(const QVariant &)>::function();
