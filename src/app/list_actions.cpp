#include "app/list_actions.h"

ListActions::ListActions(ListView *list, const QList<Action<QVariant>> &actions, const char *picked)
    : Actions(list, actions, [list] { return list->grid->selectedItem(); })
{
    connect(list->grid, &Grid::rowsSelected, this, &ActionList::refresh);
    if (picked)
        connect(list->grid, &Grid::picked, this, [this, picked] { run(picked); });
    connect(this, &ActionList::done, list, [list] {
        const auto follow = [grid = list->grid] {
            if (const auto here = grid->currentIndex(); here.isValid() && !grid->selectedItem().isValid())
                grid->selectRow(here.row());
        };
        connect(list, &ListView::filled, list, follow, Qt::SingleShotConnection);
        list->reload();
    });
}

// GCC 12 calls it where rows of actions leave a rule out, and forgets to make it.
template std::function<bool(const QVariant &)>::function();
