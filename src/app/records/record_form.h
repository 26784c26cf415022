#pragma once

#include "app/records/list_actions.h"
#include "ui/forms/record_store.h"
#include "ui/forms/unsaved_changes.h"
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
QString createdByText(const QVariant &record);
QString modifiedByText(const QVariant &record);
QList<FormField> createdAndModifiedFields(const QVariant &record, const QByteArray &part = {});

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
        std::function<T()> newRecord{}; // what a new record begins with; without it none can be added
        ActionText<T> addPermission{}, editPermission{};
        std::function<bool(const T &)> canEdit{}; // of the records that are saved; all, without it
        QList<Action<T>> actions{};               // beside those to add and to modify
        RecordStore<T> stored;                    // its key is what the list tells its rows by
        // The record of a row of the list, where that isn't found by its key.
        std::function<void(const QVariant &row, const Callback<std::optional<T>> &found)> load{};
        std::function<void()> showStored{}; // shows what is stored, for a form without a list
        const char *operationInfoPart = ""; // of the record, which says who made it
    };
    RecordForm(QObject *owner, const Table &table)
        : Actions<T>(owner, withStandardActions(this, table), [this] { return loadTimer.isActive() ? T() : record; })
        , fields(new FieldTable(this, table.fields +
                                          createdAndModifiedFields(QVariant::fromValue(T()), table.operationInfoPart)))
        , table(table)
    {
        new UnsavedChanges(this, {.isModified = [this] { return editing && fields->isModified(); },
                                  .discard = [this] { discardEdits(); },
                                  .save =
                                      [this](const Callback<> &saved) {
                                          afterSave = saved;
                                          this->run("save");
                                      }});
        loadTimer.setSingleShot(true);
        loadTimer.setInterval(300);
        this->connect(&loadTimer, &QTimer::timeout, this, [this] {
            record = T();
            fields->show(record);
            this->refresh();
        });
        show({});
    }

    // What succeeds loads the list again.
    void bindToList(ListView *list)
    {
        this->list = list;
        auto *grid = list->grid;
        focusWhenNotEditing = grid;
        this->showSelectionInQuestions(grid);
        table.showStored = [this, grid] {
            const auto row = grid->selectedItem();
            show(row.isValid() ? record : T());
            if (!row.isValid())
                return;
            loadTimer.start();
            load(row, {this, latest([this](const std::optional<T> &found) {
                           if (found)
                               show(*found);
                           else
                               TheAlert::show(Language::text(table.stored.deletedError));
                       })});
        };
        this->connect(grid, &Grid::rowsSelected, this, [this] {
            if (!editing)
                table.showStored();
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
        this->connect(this, &ActionList::done, list, [list] { list->reloadAfterChange(); });
    }

    FieldTable *const fields;
    const T &shownRecord() const { return record; }
    bool isEdited() const { return editing; }
    QWidget *page(int pairsALine = 2) { return recordPage(fields, this, pairsALine); }

    void show(const T &now) { show(now, false); }
    void edit(const T &from)
    {
        if (!focusWhenNotEditing)
            focusWhenNotEditing = QApplication::focusWidget();
        show(from, true);
        fields->focusFirst();
    }
    // As the hotel has it: what was typed is given up.
    void discardEdits() { table.showStored ? table.showStored() : show(record); }
    // With its list. Nothing is typed, or the user was asked.
    void reload()
    {
        if (editing)
            discardEdits();
        list->reload();
    }

private:
    bool isNew(const T &record) const { return table.stored.isNew(record); }

    void load(const QVariant &row, const Callback<std::optional<T>> &found) const
    {
        if (table.load)
            table.load(row, found);
        else
            table.stored.find(table.stored.recordFromRow(row), found);
    }

    static QList<Action<T>> withStandardActions(RecordForm *form, const Table &table)
    {
        QList<Action<T>> actions;
        if (table.newRecord)
            actions << Action<T>{
                .caption = "add_label",
                .icon = "add",
                .keys = 'N',
                .permission = table.addPermission,
                .call = [form](const T &, const CompletionHandler &) { form->edit(form->table.newRecord()); }};
        actions << Action<T>{.caption = "modify_label",
                             .icon = "edit",
                             .keys = 'U',
                             .isEnabled = [form, may = table.canEdit](
                                              const T &now) { return !form->isNew(now) && (!may || may(now)); },
                             .permission = table.editPermission,
                             .call = [form](const T &now, const CompletionHandler &) { form->edit(now); }}
                << table.actions;
        for (auto &action : actions)
            action.isShown = [form, shows = action.isShown](const T &now) {
                return !form->editing && (!shows || shows(now));
            };
        const auto whileEdited = [form](const T &) { return form->editing; };
        return actions << Action<T>{.caption = "save",
                                    .icon = "save",
                                    .keys = 'S',
                                    .isShown = whileEdited,
                                    .call = [form](const T &, const CompletionHandler &done) { form->save(done); }}
                       << Action<T>{.caption = "cancelLabel",
                                    .icon = "undo",
                                    .isShown = whileEdited,
                                    .call = [form](const T &, const CompletionHandler &) { form->discardEdits(); }};
    }

    void show(const T &now, bool isEdited)
    {
        latest.discardPending();
        loadTimer.stop();
        record = now;
        const bool ends = std::exchange(editing, isEdited) && !editing;
        // The buttons of editing go, and the keyboard would go on anywhere.
        const auto *screen = qobject_cast<QWidget *>(this->parent());
        const bool hadFocus = ends && screen && screen->isAncestorOf(QApplication::focusWidget());
        fields->show(record);
        fields->lockAll("read", !editing);
        fields->lock("saved", !isNew(record));
        this->refresh();
        if (hadFocus && focusWhenNotEditing)
            focusWhenNotEditing->setFocus(Qt::OtherFocusReason);
    }

    void save(const CompletionHandler &done)
    {
        const auto then = std::exchange(afterSave, {});
        const ActionScope sent(done.failed());
        table.stored.save({fields}, {this, [this, done, then](const T &saved) {
                                         show(saved);
                                         savedKey = valueToText(value(QVariant::fromValue(saved), table.stored.key));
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
    Callback<> afterSave;                  // somewhere else, once it is saved
    QPointer<QWidget> focusWhenNotEditing; // has the keyboard while nobody types
    StaleReplyFilter latest;
    // The record before it still stands there: nothing can be done with that, and where no answer comes it goes.
    QTimer loadTimer;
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
        setUp(rows, table);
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
    void setUp(const ListView::Table &rows, const typename Form::Table &table)
    {
        setRefreshEnable(true);
        list = new ListView(rows);
        form = new Form(this, table);
        form->bindToList(list);
    }

    // For more fields than fit above the list alone.
    void moveSearchToTop()
    {
        insertAtTop(list->searchBar);
        this->connect(form, &ActionList::refreshed, list->searchBar,
                      [this] { list->searchBar->setEnabled(!form->isEdited()); });
    }
    // Such as tabs, which say what the list shows.
    void insertAtTop(const LayoutItem &item) { static_cast<QBoxLayout *>(layout())->insertWidget(0, item.widget); }

    ListView *list = nullptr;
    Form *form = nullptr;
};
