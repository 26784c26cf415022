#pragma once

#include "app/action_views.h"
#include "app/window/module_area.h"
#include "hotel/system/constants.h"
#include "ui/lists/list_view.h"

// What can be done with the selected row of a list, or without one. What succeeded loads the list again, and the row
// after one that is gone is selected. Enter and a double click run the action that is named after the table:
//
//     list = new ListView({...});
//     auto *actions = new ListActions(list,
//                                     {{.caption = "add_label", .icon = "add", .call = ...},
//                                      {.caption = "modify_label",
//                                       .icon = "edit",
//                                       .works = &QVariant::isValid,
//                                       .call = [this](const QVariant &row, const Done &done) { edit(row, done); }},
//                                      quitAction()},
//                                     "modify_label");
//     Column{new ActionBar(actions), {list, 1}}.attachTo(this);
class ListActions : public Actions<QVariant>
{
public:
    ListActions(ListView *list, const QList<Action<QVariant>> &actions, const char *picked = nullptr);
};

// Back to the home screen.
template <class Context = QVariant>
Action<Context> quitAction(const char *caption = "quit")
{
    return {.caption = caption, .icon = "back", .call = [](const Context &, const Done &) {
                Views::openClient(StaticConst::CLIENT_HOME);
            }};
}
