#pragma once

#include "app/records/selected_row_actions.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/lists/tabs.h"

// A screen with a list and actions for its rows. HistroyClient is the base class of all screens. Many screens only have
// to declare their columns and actions:
//
//     struct LostThings : ListScreen<>
//     {
//         LostThings()
//             : ListScreen({.source = "lost_found_f", .columns = {...}, .search = {...}, .pageSize = 20},
//                          {createModifyAction(edit), createReturnToHomeScreenAction()},
//                          "modify_label")
//         {}
//     };
//
// `Context` is what the actions get: the selected row, or for ListScreen<QVariantList>, all selected rows. For a list
// with a form next to it, see ListWithFormScreen in app/records/record_form.h.
template <class Context = QVariant>
class ListScreen : public HistroyClient
{
public:
    // Pressing Enter or double-clicking a row runs the action with the caption `defaultAction`.
    ListScreen(ListView::Table listDefinition, const QList<Action<Context>> &actionDefinitions,
               const char *defaultAction = nullptr)
    {
        listDefinition.loadsWhenOpened = true;
        list = new ListView(listDefinition);
        actions = new SelectedRowActions<Context>(list, actionDefinitions, defaultAction);
        setRefreshButtonEnabled(true);
        Column{new ActionBar(actions), {list, 1}}.attachTo(this);
    }
    void opened() override { list->setFocus(); }
    void refresh() override { list->reload(); }

protected:
    ListView *list;
    ActionList *actions;
};

// Shows several such screens on tabs: TabbedScreen({{"rented", [] { return new Rented; }}, {"articles", ...}})
class TabbedScreen : public HistroyClient
{
public:
    explicit TabbedScreen(const QList<Tabs::Tab> &pages)
        : tabs(new Tabs(pages))
    {
        setRefreshButtonEnabled(true);
        Column{Row{noMargin, tabs->buttons, stretch}, {tabs, 1}}.attachTo(this);
    }
    void refresh() override
    {
        if (auto *page = tabs->page<HistroyClient>())
            page->refresh();
    }

protected:
    Tabs *const tabs;
};
