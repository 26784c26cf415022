#pragma once

#include "app/records/action_views.h"
#include "app/window/module_area.h"
#include "hotel/shared/constants.h"
#include "ui/lists/list_view.h"

// What can be done with the selected row of a list, or without one. What succeeded loads the list again, and the row
// after one that is gone is selected, or what "add_label" added. Enter and a double click run the action that is named
// after the table:
//
//     list = new ListView({...});
//     auto *actions = new ListActions(list,
//                                     {{.caption = "add_label", .icon = "add", .call = ...},
//                                      {.caption = "modify_label",
//                                       .icon = "edit",
//                                       .works = &QVariant::isValid,
//                                       .call = [this](const QVariant &row, const CompletionHandler &done) { edit(row,
//                                       done); }},
//                                      quitAction()},
//                                     "modify_label");
//     Column{new ActionBar(actions), {list, 1}}.attachTo(this);
//
// With several rows at once: new ListActions<QVariantList>(list, {...}). Where more counts than the selection, such as
// a mode, or where lists behind tabs share their actions, the screen says what they go by, and they follow each list as
// it is made:
//
//     actions = new Actions<Chosen>(this, table, [this] { return Chosen{mode, list->selected()}; });
//     actions->actOn(list, "modify_label");
//
// A screen that is nothing else is a ListScreen (app/records/list_screen.h).
template <class Context = QVariant>
class ListActions : public Actions<Context>
{
public:
    ListActions(ListView *list, const QList<Action<Context>> &actions, const char *picked = nullptr)
        : Actions<Context>(list, actions, [list] {
            if constexpr (std::is_same_v<Context, QVariant>)
                return list->grid->selectedItem();
            else
                return list->selected();
        })
    {
        this->bindToSelection(list, picked);
    }
};

// Back to the home screen.
template <class Context = QVariant>
Action<Context> quitAction(const char *caption = "quit")
{
    return {.caption = caption, .icon = "back", .call = [](const Context &, const CompletionHandler &) {
                Views::openClient(StaticConst::CLIENT_HOME);
            }};
}
