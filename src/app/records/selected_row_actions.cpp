#include "app/records/selected_row_actions.h"

// The captions of actions that add a row. The new row is selected afterwards.
static const QSet<QString> actionsThatAddRow{"add_label", "invoice_new"};

void ActionList::bindToSelection(Grid *grid, const char *defaultAction)
{
    showSelectionInQuestions(grid);
    connect(grid, &Grid::rowSelectionChanged, this, &ActionList::refresh);
    if (defaultAction)
        connect(grid, &Grid::rowActivated, this, [this, defaultAction] {
            rowActivation = UserActionId::current();
            run(defaultAction);
        });
    connect(this, &ActionList::actionFinished, grid, [this, grid] {
        // The user may press Enter twice by accident. The list ignores the second one, unless the action was run by a
        // keyboard shortcut.
        const bool hasLastInputStartedAction = wasLastActionImmediate();
        const bool hasLastInputActivatedRow = rowActivation.isLatest(); // by Enter or a double click
        const bool wasRunByShortcut = hasLastInputStartedAction && !hasLastInputActivatedRow;
        if (grid->hasFocus() && !wasRunByShortcut)
            OCContainer::focusAfterAction(grid);
    });
}

void ActionList::bindToSelection(ListView *list, const char *defaultAction)
{
    bindToSelection(list->grid, defaultAction);
    connect(this, &ActionList::actionFinished, list, [list](const QString &caption, Outcome outcome) {
        if (actionsThatAddRow.contains(caption))
            list->reloadAfterChange(ListView::RowAdded); // if adding has failed, no row is selected
        else
            list->reloadAfterChange(outcome == Successful ? ListView::RowChangedOrRemoved : ListView::PossiblyFailed);
    });
}

Action<QVariant> createAddAction(const ActionFunction<QVariant> &add, const char *permission)
{
    return {.caption = "add_label", .icon = "add", .permission = permission, .execute = add};
}

Action<QVariant> createModifyAction(const ActionFunction<QVariant> &modify, const char *permission)
{
    return {.caption = "modify_label",
            .icon = "edit",
            .isEnabled = &QVariant::isValid,
            .permission = permission,
            .execute = modify};
}
