#pragma once

#include "app/records/action_views.h"
#include "app/window/module_area.h"
#include "hotel/shared/constants.h"
#include "ui/lists/list_view.h"

// Actions for the selected row of a list. They are also available if no row is selected; the context is invalid then.
// After a successful action, the list is reloaded. If a row was deleted, the next one is selected. Actions are
// identified by their captions: after "add_label", the new row is selected. Pressing Enter or double-clicking a row
// runs the action whose caption is the last argument:
//
//     list = new ListView({...});
//     auto *actions = new SelectedRowActions(
//         list,
//         {createAddAction([this](const CompletionHandler &done) { add(done); }),
//          createModifyAction([this](const QVariant &row, const CompletionHandler &done) { edit(row, done); }),
//          {.caption = "print", .icon = "print", .isEnabled = &QVariant::isValid, .execute = printRow},
//          createReturnToHomeScreenAction()},
//         "modify_label");
//     Column{new ActionBar(actions), {list, 1}}.attachTo(this);
//
// If the user can select several rows, use SelectedRowActions<QVariantList>(list, {...}). Some actions depend on more
// than the selection, for example on a mode, or they belong to the lists of several tabs. The screen then defines its
// own context, and calls bindToSelection() for each list:
//
//     actions = new ContextActionList<Chosen>(this, table, [this] { return Chosen{mode, list->selected()}; });
//     actions->bindToSelection(list, "modify_label");
//
// For a screen that only consists of a list and its actions, use ListScreen (app/records/list_screen.h).
template <class Context = QVariant>
class SelectedRowActions : public ContextActionList<Context>
{
public:
    SelectedRowActions(ListView *list, const QList<Action<Context>> &actions, const char *defaultAction = nullptr)
        : ContextActionList<Context>(list, actions, [list] {
            if constexpr (std::is_same_v<Context, QVariant>)
                return list->grid->selectedItem();
            else
                return list->selected();
        })
    {
        this->bindToSelection(list, defaultAction);
    }
};

// The usual actions of a list. "Modify" is only enabled if a row is selected.
Action<QVariant> createAddAction(const ActionFunction<QVariant> &add, const char *permission = nullptr);
Action<QVariant> createModifyAction(const ActionFunction<QVariant> &modify, const char *permission = nullptr);
template <class Context = QVariant>
Action<Context> createReturnToHomeScreenAction(const char *caption = "quit" /* "Close" */)
{
    return {.caption = caption, .icon = "back", .execute = [] { Views::openClient(StaticConst::CLIENT_HOME); }};
}
