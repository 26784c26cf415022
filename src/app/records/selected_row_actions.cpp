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
        // Ignores the next Enter, because the user may have pressed it twice to run the action or to confirm its form.
        // After a shortcut without a form, the next Enter is the first one.
        const bool isCompletedByShortcut = hasActedAtOnce() && !rowActivation.isLatest();
        if (grid->hasFocus() && !isCompletedByShortcut)
            OCContainer::focusAfterAction(grid);
    });
}

void ActionList::bindToSelection(ListView *list, const char *defaultAction)
{
    bindToSelection(list->grid, defaultAction);
    connect(this, &ActionList::actionFinished, list, [this, list](const QString &caption) {
        list->reloadAfterChange(!isOutcomeUnknown, actionsThatAddRow.contains(caption));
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
