#pragma once

#include "app/records/list_actions.h"
#include "ui/forms/draft.h"
#include "ui/forms/stored.h"
#include "ui/lists/list_search.h"
#include "ui/panels/fault_message.h"

#include <QApplication>
#include <QTimer>

// Rows of a list are edited in one of three ways:
// - a record with more than a few fields, or one that is also read, stands beside its list: RecordForm, below;
// - a row with a few fields opens in a dialog: ListActions whose actions open a FormDialog (ui/forms/form_dialog.h);
// - what belongs to a stay or an account, on a screen that shows more than that, is a tile of its board: TileWithList.

// The usual place of a record's fields: as tall as they are, with the buttons right below. Where there is no room for
// both, the fields scroll.
QWidget *recordPage(const FieldTable *fields, ActionList *actions, int pairsALine);
// Who made a record and who changed it last, as the text of a label, and both as lines of its form. The part is the one
// that says so, such as "masterBase"; there are none for a record that doesn't.
QString madeBy(const QVariant &record);
QString changedBy(const QVariant &record);
QList<FormField> madeAndChanged(const QVariant &record, const QByteArray &part = {});

// A record that is read until somebody adds or changes one: then Save and Cancel take the place of its other actions,
// and who leaves the screen is asked about what was typed. Most stand beside a list, show the record of its selected
// row, and let the list wait while they are typed in:
//
//     form = new RecordForm<Article>(this, {
//         .fields = {{"code", "code", new QLineEdit, FieldRules{.check = required("input_code"), .locks = {"saved"}}},
//                    {"price", "price", new NumericTextinput}},
//         .fresh = [] { return Article(); },                  // begins a new one
//         .addRight = "article!add",
//         .editRight = "article!edit",
//         .actions = {{.caption = "delete_label", ...}, quitAction<Article>()},
//         .stored = articles});                               // see ui/forms/stored.h
//     form->showSelectedOf(list);
//     Row{{list, 1}, {form->page(2), 2}}.attachTo(this);      // or all of it by RecordScreen, below
//
// Fields that name a saved record are locked by "saved". Lines for who made and changed the record come by themselves.
template <class T>
class RecordForm : public Actions<T>
{
public:
    struct Table
    {
        QList<FormField> fields;
        std::function<T()> fresh{}; // what a new record begins with; without it none can be added
        ActionText<T> addRight{}, editRight{};
        std::function<bool(const T &)> mayEdit{}; // of the records that are saved; all, without it
        QList<Action<T>> actions{};               // beside those to add and to modify
        Stored<T> stored;                         // its key is what the list tells its rows by
        // The record of a row of the list, where that isn't found by its key.
        std::function<void(const QVariant &row, const Reply<std::optional<T>> &found)> load{};
        std::function<void()> read{}; // shows what is stored, for a form without a list
        const char *historyPart = ""; // of the record, which says who made it
    };
    RecordForm(QObject *owner, const Table &table)
        : Actions<T>(owner, withOwn(this, table), [this] { return awaited.isActive() ? T() : record; })
        , fields(new FieldTable(this, table.fields + madeAndChanged(QVariant::fromValue(T()), table.historyPart)))
        , table(table)
    {
        new Draft(this, {.isTyped = [this] { return editing && fields->isTyped(); },
                         .giveUp = [this] { read(); },
                         .save =
                             [this](const Reply<> &saved) {
                                 goOn = saved;
                                 this->run("save");
                             }});
        awaited.setSingleShot(true);
        awaited.setInterval(300);
        this->connect(&awaited, &QTimer::timeout, this, [this] {
            record = T();
            fields->show(record);
            this->refresh();
        });
        show({});
    }

    // What succeeds loads the list again.
    void showSelectedOf(ListView *list)
    {
        this->list = list;
        auto *grid = list->grid;
        rest = grid;
        this->askAbout(grid);
        table.read = [this, grid] {
            const auto row = grid->selectedItem();
            show(row.isValid() ? record : T());
            if (!row.isValid())
                return;
            awaited.start();
            load(row, {this, latest([this](const std::optional<T> &found) {
                           if (found)
                               show(*found);
                           else
                               TheAlert::show(Language::text(table.stored.gone));
                       })});
        };
        this->connect(grid, &Grid::rowsSelected, this, [this] {
            if (!editing)
                table.read();
        });
        this->connect(list, &ListView::filled, this, [this, grid] {
            if (const auto key = std::exchange(savedKey, {}); !key.isEmpty())
                grid->selectKey(key);
            if (const auto before = std::exchange(rowsBefore, std::nullopt))
                return grid->selectAdded(*before);
            if (!grid->selectedItem().isValid() && grid->model()->rowCount() > 0)
                grid->selectRow(0);
        });
        this->connect(this, &ActionList::refreshed, list, [this, list] { list->setEnabled(!editing); });
        this->connect(this, &ActionList::done, list, [list] { list->followChange(); });
    }

    FieldTable *const fields;
    const T &shown() const { return record; }
    bool isEdited() const { return editing; }
    QWidget *page(int pairsALine = 2) { return recordPage(fields, this, pairsALine); }

    void show(const T &now) { show(now, false); }
    void edit(const T &from)
    {
        if (!rest)
            rest = QApplication::focusWidget();
        show(from, true);
        fields->focusFirst();
    }
    // As the hotel has it: what was typed is given up.
    void read() { table.read ? table.read() : show(record); }
    // With its list. Nothing is typed, or the user was asked.
    void reload()
    {
        if (editing)
            read();
        list->reload();
    }

private:
    bool isNew(const T &record) const { return table.stored.isNew(record); }

    void load(const QVariant &row, const Reply<std::optional<T>> &found) const
    {
        if (table.load)
            table.load(row, found);
        else
            table.stored.find(table.stored.of(row), found);
    }

    static QList<Action<T>> withOwn(RecordForm *form, const Table &table)
    {
        QList<Action<T>> actions;
        if (table.fresh)
            actions << Action<T>{.caption = "add_label",
                                 .icon = "add",
                                 .keys = 'N',
                                 .right = table.addRight,
                                 .call = [form](const T &, const Done &) { form->edit(form->table.fresh()); }};
        actions << Action<T>{.caption = "modify_label",
                             .icon = "edit",
                             .keys = 'U',
                             .works = [form, may = table.mayEdit](
                                          const T &now) { return !form->isNew(now) && (!may || may(now)); },
                             .right = table.editRight,
                             .call = [form](const T &now, const Done &) { form->edit(now); }}
                << table.actions;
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
        awaited.stop();
        record = now;
        const bool ends = std::exchange(editing, isEdited) && !editing;
        // The buttons of editing go, and the keyboard would go on anywhere.
        const auto *screen = qobject_cast<QWidget *>(this->parent());
        const bool hadFocus = ends && screen && screen->isAncestorOf(QApplication::focusWidget());
        fields->show(record);
        fields->lockAll("read", !editing);
        fields->lock("saved", !isNew(record));
        this->refresh();
        if (hadFocus && rest)
            rest->setFocus(Qt::OtherFocusReason);
    }

    void save(const Done &done)
    {
        const auto then = std::exchange(goOn, {});
        const OnBehalf sent(done.failed());
        table.stored.save({fields}, {this, [this, done, then](const T &saved) {
                                         show(saved);
                                         savedKey = plainText(value(QVariant::fromValue(saved), table.stored.key));
                                         if (savedKey.isEmpty() && list)
                                             rowsBefore = list->grid->keys();
                                         done();
                                         then();
                                     }});
    }

    Table table;
    T record;
    bool editing = false;
    QString savedKey;                        // of what waits to be selected in its list
    std::optional<QSet<QString>> rowsBefore; // a new one without an id from the hotel is the row that isn't among them
    QPointer<ListView> list;
    Reply<> goOn;           // somewhere else, once it is saved
    QPointer<QWidget> rest; // has the keyboard while nobody types
    Latest latest;
    // The record before it still stands there: nothing can be done with that, and where no answer comes it goes.
    QTimer awaited;
};

// A screen that is a list with the record of its selected row beside it. Many are no more than this:
//
//     struct SalesPeople : RecordScreen<SalesMan>
//     {
//         SalesPeople()
//             : RecordScreen({.source = "list_salesman_f", .columns = {{"code", "code", 90}, {"name", "name", 170}}},
//                            {.fields = {...}, .fresh = ..., .stored = ...})
//         {}
//     };
template <class T>
class RecordScreen : public HistroyClient
{
public:
    using Form = RecordForm<T>;
    RecordScreen(const ListView::Table &rows, const typename Form::Table &table, int pairsALine = 2)
    {
        begin(rows, table);
        Column{{Row{noMargin, {list, 2}, {form->page(pairsALine), 2 * pairsALine}}, 1}}.attachTo(this);
    }

    void opened() override
    {
        refresh();
        list->setFocus();
    }
    void refresh() override { form->reload(); }

protected:
    // For a screen whose table names members of its own, and that lays out list and form itself.
    RecordScreen() = default;
    void begin(const ListView::Table &rows, const typename Form::Table &table)
    {
        setRefreshEnable(true);
        list = new ListView(rows);
        form = new Form(this, table);
        form->showSelectedOf(list);
    }

    // For more fields than fit above the list alone.
    void putSearchAbove()
    {
        putAbove(list->bar);
        this->connect(form, &ActionList::refreshed, list->bar, [this] { list->bar->setEnabled(!form->isEdited()); });
    }
    // Such as tabs, which say what the list shows.
    void putAbove(const LayoutItem &item) { static_cast<QBoxLayout *>(layout())->insertWidget(0, item.widget); }

    ListView *list = nullptr;
    Form *form = nullptr;
};
