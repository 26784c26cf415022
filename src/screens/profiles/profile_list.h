#pragma once

#include "app/records/record_form.h"
#include "ui/lists/list_search.h"

// The files of guests or companies as a wide list, with a quick form for the selected one below.
template <class T>
class ProfileList : public HistroyClient
{
public:
    using Form = RecordForm<T>;
    void opened() override { list->bar->fields->focusFirst(); }
    void refresh() override
    {
        if (form->isEdited()) // and nothing typed, or the user was asked
            form->read();
        list->reload();
    }

protected:
    void begin(const ListView::Table &rows, const typename Form::Table &table)
    {
        setRefreshEnable(true);
        list = new ListView(rows);
        form = new Form(this, table);
        form->follow(list);
        form->ActionList::follow(list->grid, "detail");
        Column{{list, 1}, form->page(3)}.attachTo(this);
    }

    // Only what was typed changes: the rest is as the hotel has it by now.
    Reply<std::optional<T>> change(const typename Form::Answer &saved,
                                   std::function<void(const T &typed, const T &now)> store)
    {
        return {this, [this, saved, store = std::move(store)](const std::optional<T> &now) {
                    if (!now) {
                        const Reply<std::optional<T>> found = saved;
                        return found({}); // it is gone
                    }
                    auto typed = *now;
                    form->fields->take(typed);
                    store(typed, *now);
                }};
    }

    ListView *list = nullptr;
    Form *form = nullptr;
};
