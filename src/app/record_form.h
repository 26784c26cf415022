#pragma once

#include "app/list_actions.h"
#include "ui/forms/field_table.h"

// A record that is read until somebody adds or changes one: then Save and Cancel take the place of its other actions.
// Most stand beside a list, show the record of its selected row, and let the list wait while they are typed in:
//
//     form = new RecordForm<Article>(this, {
//         .fields = {{"code", "code", new QLineEdit, {.check = required("input_code")}}, ...},
//         .actions = {{.caption = "add_label", .call = ...},    // form->edit(Article())
//                     {.caption = "modify_label", .call = ...}, // form->edit(article)
//                     quitAction<Article>()},
//         .save = [](const Article &typed, const Article &before, const Reply<Article> &saved) { ... }});
//     form->follow(list, [](const QVariant &row, const Reply<Article> &show) { ... });
//     Row{{list, 1}, {Column{form->fields->form(2), stretch, new ActionBar(form)}, 2}}.attachTo(this);
template <class T>
class RecordForm : public Actions<T>
{
public:
    struct Table
    {
        QList<FormField> fields;
        QList<Action<T>> actions;
        std::function<void(const T &typed, const T &before, const Reply<T> &saved)> save;
        std::function<void()> read{}; // after Cancel, for a form without a list
    };
    RecordForm(QObject *owner, const Table &table)
        : Actions<T>(owner, withOwn(this, table.actions), [this] { return record; })
        , fields(new FieldTable(this, table.fields))
        , table(table)
    {
        show({});
    }

    // What succeeds loads the list again. `identity` is the record's field that tells the rows apart.
    void follow(ListView *list, std::function<void(const QVariant &row, const Reply<T> &show)> load,
                const char *identity = "id")
    {
        auto *grid = list->grid;
        table.read = [this, grid, load = std::move(load)] {
            const auto row = grid->selectedItem();
            show(row.isValid() ? record : T());
            if (row.isValid())
                load(row, {this, latest([this](const T &found) { show(found); })});
        };
        this->connect(grid, &Grid::rowsSelected, this, [this] {
            if (!editing)
                table.read();
        });
        this->connect(list, &ListView::filled, this, [this, list, grid, identity] {
            if (std::exchange(isSaved, false)) {
                grid->selectKey(plainText(value(record, identity)));
                if (list->parentWidget()->isAncestorOf(list->window()->focusWidget()))
                    grid->setFocus(Qt::OtherFocusReason); // the fields are only read now
            }
            if (!grid->selectedItem().isValid() && grid->model()->rowCount() > 0)
                grid->selectRow(0);
        });
        this->connect(this, &ActionList::refreshed, list, [this, list] { list->setEnabled(!editing); });
        this->connect(this, &ActionList::done, list, &ListView::reload);
    }

    FieldTable *const fields;
    const T &shown() const { return record; }
    bool isEdited() const { return editing; }

    void show(const T &now) { show(now, false); }
    void edit(const T &from)
    {
        show(from, true);
        table.fields.first().control->setFocus(Qt::TabFocusReason);
    }
    // As the hotel has it: what was typed is given up.
    void read() { table.read(); }

private:
    static QList<Action<T>> withOwn(RecordForm *form, QList<Action<T>> actions)
    {
        for (auto &action : actions)
            action.shows = [form, shows = action.shows](const T &now) {
                return !form->editing && (!shows || shows(now));
            };
        const auto whileEdited = [form](const T &) { return form->editing; };
        return actions << Action<T>{.caption = "save",
                                    .icon = "save",
                                    .keys = 'S',
                                    .shows = whileEdited,
                                    .call = [form](const T &, const Done &done) { form->save(done); }}
                       << Action<T>{.caption = "cancelLabel",
                                    .icon = "undo",
                                    .shows = whileEdited,
                                    .call = [form](const T &, const Done &) { form->read(); }};
    }

    void show(const T &now, bool isEdited)
    {
        latest.forget();
        record = now;
        editing = isEdited;
        fields->acceptFields();
        fields->show(record);
        fields->lockAll("read", !editing);
        this->refresh();
    }

    void save(const Done &done)
    {
        if (!fields->check())
            return;
        auto typed = record;
        fields->take(typed);
        table.save(typed, record, {this, [this, done](const T &saved) {
                                       show(saved);
                                       isSaved = true;
                                       done();
                                   }});
    }

    Table table;
    T record;
    bool editing = false;
    bool isSaved = false; // and waits to be selected in its list
    Latest latest;
};
