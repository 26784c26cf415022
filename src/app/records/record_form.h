#pragma once

#include "app/records/selected_row_actions.h"
#include "ui/forms/record_store.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/lists/list_search_bar.h"
#include "ui/panels/fault_message.h"

#include <QApplication>
#include <QTimer>

// There are three ways to edit the rows of a list:
// - A record with many fields, or one that is often displayed, has a RecordForm next to its list.
// - A record with only a few fields is edited in a dialog: SelectedRowActions with a FormDialog.
// - If the screen mainly shows something else, such as a stay or an account, the rows are edited in a TileWithList.

// Creates a page with the fields of a record and the buttons of the actions below them. Each row has `pairsPerRow`
// captions with their fields. If there isn't enough space, the fields can be scrolled.
QWidget *createRecordFormPage(const FieldTable *fields, ActionList *actions, int pairsPerRow);
// These functions return the user who created or last changed a record, with the time.
QString createdByText(const QVariant &record);
QString modifiedByText(const QVariant &record);
// Returns two fields with these texts, or none if the record doesn't contain this data. `nestedRecordName` is the part
// of the record that contains it, such as "masterBase", or empty.
QList<FormField> createdAndModifiedFields(const QVariant &record, const QByteArray &nestedRecordName = {});

// Displays a record, which the user can edit after pressing "Add" or "Modify". The buttons "Save" and "Cancel" then
// replace all others, and the user is asked before leaving the screen with unsaved changes. Most forms display the
// selected row of a list. The list is disabled while the user edits the record:
//
//     form = new RecordForm<Article>(this, {
//         .fields = {{"code", "code", new QLineEdit,
//                     FieldRules{.check = required("input_code"), .possibleLockReasons = {"saved"}}},
//                    {"price", "price", new NumericTextinput}},
//         .createRecord = [] { return Article(); },
//         .addPermission = "article!add",
//         .editPermission = "article!edit",
//         .additionalActions = {{.caption = "delete_label", ...}, createReturnToHomeScreenAction<Article>()},
//         .recordStore = articles});                          // see ui/forms/record_store.h
//     form->bindToList(list);
//     Row{{list, 1}, {form->page(2), 2}}.attachTo(this);      // or use ListWithFormScreen, below
//
// Fields with the lock "saved" can only be edited in a new record, because they identify it. Two fields with the users
// who created and last changed the record are added automatically.
template <class T>
class RecordForm : public ContextActionList<T>
{
public:
    // Defines the form: its fields and actions, and how records are loaded and saved.
    struct Table
    {
        QList<FormField> fields;
        std::function<T()> createRecord{}; // creates a new record; if not set, the user can't add records
        ConstantOrComputedText<T> addPermission{}, editPermission{};
        std::function<bool(const T &)> isRecordEditable{}; // whether a saved record can be edited; if not set, all can
        QList<Action<T>> additionalActions{};              // in addition to adding and editing
        RecordStore<T> recordStore; // loads and saves the records; its key field identifies the rows of the list
        // Loads the record for a row of the list. If not set, the record is loaded by its key.
        std::function<void(const QVariant &row, const Callback<std::optional<T>> &found)> load{};
        // Displays the saved record again after the user has cancelled. Only necessary for a form without a list.
        std::function<void()> revertToSavedRecord{};
        // The nested record with the users who created and changed the record: see createdAndModifiedFields().
        const char *changeInfoRecordName = "";
    };
    RecordForm(QObject *owner, const Table &table)
        : ContextActionList<T>(owner, createActions(this, table), [this] { return recordForActions(); })
        , fields(new FieldTable(this, table.fields + changeInfoFields(table)))
        , table(table)
    {
        const auto saveThenRun = [this](const Callback<> &next) {
            afterSave = next;
            this->run("save");
        };
        new UnsavedChanges(this, {.isModified = [this] { return isInEditMode && fields->isModified(); },
                                  .discard = [this] { discardEdits(); },
                                  .save = saveThenRun});
        slowLoadClearTimer.setSingleShot(true);
        slowLoadClearTimer.setInterval(300);
        this->connect(&slowLoadClearTimer, &QTimer::timeout, this, [this] { clearPreviousRecord(); });
        show({});
    }

    // Displays the selected row of the list, and reloads the list after each successful action.
    void bindToList(ListView *list)
    {
        this->list = list;
        auto *grid = list->grid;
        focusWidgetAfterEditing = grid;
        this->showSelectionInQuestions(grid);
        table.revertToSavedRecord = [this] { loadSelectedRecord(); };
        this->connect(grid, &Grid::rowSelectionChanged, this, [this] {
            if (!isInEditMode)
                loadSelectedRecord();
        });
        this->connect(list, &ListView::displayedRowsChanged, this, [this] { selectSavedOrFirstRow(); });
        this->connect(this, &ActionList::statesUpdated, list, [this, list] { list->setEnabled(!isInEditMode); });
        this->connect(this, &ActionList::actionFinished, list, [list] { list->reloadAfterChange(); });
    }

    FieldTable *const fields;
    const T &shownRecord() const { return record; }
    bool isEditing() const { return isInEditMode; }
    QWidget *page(int pairsPerRow = 2) { return createRecordFormPage(fields, this, pairsPerRow); }

    void show(const T &newRecord) { show(newRecord, View); }
    void edit(const T &recordToEdit)
    {
        if (!focusWidgetAfterEditing) // the form has no list
            focusWidgetAfterEditing = QApplication::focusWidget();
        show(recordToEdit, Edit);
        fields->focusFirstField();
    }
    void discardEdits()
    {
        if (table.revertToSavedRecord)
            table.revertToSavedRecord();
        else
            show(record);
    }
    // Discards the user's changes and reloads the list. The caller must have asked the user before.
    void discardEditsAndReloadList()
    {
        if (isInEditMode)
            discardEdits();
        list->reload();
    }

private:
    bool isNew(const T &candidate) const { return table.recordStore.isNew(candidate); }
    // Returns the fields with the users who created and last changed the record, if the type T contains them.
    static QList<FormField> changeInfoFields(const Table &table)
    {
        return createdAndModifiedFields(QVariant::fromValue(T()), table.changeInfoRecordName);
    }
    // Called if it takes long to load the next record.
    void clearPreviousRecord()
    {
        record = T();
        fields->show(record);
        this->refresh();
    }
    // While a record is being loaded, the previous one is still visible, but no action may use it.
    T recordForActions() const { return slowLoadClearTimer.isActive() ? T() : record; }

    // Loads and displays the record of the list's selected row.
    void loadSelectedRecord()
    {
        const auto row = list->grid->selectedItem();
        if (!row.isValid())
            return show(T());
        show(record); // ends editing, and keeps the previous record until the new one is loaded
        slowLoadClearTimer.start();
        const auto showLoadedRecord = [this](const std::optional<T> &found) {
            if (found)
                show(*found);
            else // the timer clears the previous record
                TheAlert::show(Language::text(table.recordStore.deletedRecordError));
        };
        load(row, {this, latestRequest(showLoadedRecord)});
    }

    // Called when the list was reloaded.
    void selectSavedOrFirstRow()
    {
        auto *grid = list->grid;
        const auto savedRowKey = std::exchange(rowKeyToSelect, {});
        if (!savedRowKey.isEmpty())
            grid->selectRowWithKey(savedRowKey);
        const auto keysBeforeReload = std::exchange(rowKeysBeforeReload, std::nullopt);
        if (keysBeforeReload)
            return grid->selectAddedRow(*keysBeforeReload);
        if (!grid->selectedItem().isValid() && grid->model()->rowCount() > 0)
            grid->selectRow(0);
    }

    void load(const QVariant &row, const Callback<std::optional<T>> &found) const
    {
        if (table.load)
            table.load(row, found);
        else
            table.recordStore.find(table.recordStore.recordFromRow(row), found);
    }

    // Called before `form` is constructed, because the base class needs the actions. Only their functions use `form`.
    static QList<Action<T>> createActions(RecordForm *form, const Table &table)
    {
        QList<Action<T>> actions;
        if (table.createRecord)
            actions << Action<T>{.caption = "add_label",
                                 .icon = "add",
                                 .shortcut = 'N',
                                 .permission = table.addPermission,
                                 .execute = [form] { form->edit(form->table.createRecord()); }};
        const auto isEditable = [form, isRecordEditable = table.isRecordEditable](const T &record) {
            return !form->isNew(record) && (!isRecordEditable || isRecordEditable(record));
        };
        actions << Action<T>{.caption = "modify_label",
                             .icon = "edit",
                             .shortcut = 'U',
                             .isEnabled = isEditable,
                             .permission = table.editPermission,
                             .execute = [form](const T &record) { form->edit(record); }}
                << table.additionalActions;
        for (auto &action : actions)
            action.isShown = [form, isShownInViewMode = action.isShown](const T &record) {
                return !form->isInEditMode && (!isShownInViewMode || isShownInViewMode(record));
            };
        const auto isShownWhileEditing = [form](const T &) { return form->isInEditMode; };
        return actions << Action<T>{.caption = "save",
                                    .icon = "save",
                                    .shortcut = 'S',
                                    .isShown = isShownWhileEditing,
                                    .execute = [form](const CompletionHandler &done) { form->save(done); }}
                       << Action<T>{.caption = "cancelLabel",
                                    .icon = "undo",
                                    .isShown = isShownWhileEditing,
                                    .execute = [form] { form->discardEdits(); }};
    }

    enum Mode { View, Edit };
    // Displays a record, and begins or ends editing. If another record is still being loaded, its reply is ignored.
    void show(const T &newRecord, Mode mode)
    {
        latestRequest.discardPending();
        slowLoadClearTimer.stop();
        record = newRecord;
        const bool isEditingFinished = isInEditMode && mode == View;
        isInEditMode = mode == Edit;
        const auto *screen = qobject_cast<QWidget *>(this->parent());
        const bool hadFocus = screen && screen->isAncestorOf(QApplication::focusWidget());
        fields->show(record);
        // "read" and "saved" are the reasons why fields are locked.
        fields->lockAllFields("read", !isInEditMode);
        fields->lock("saved", !isNew(record));
        this->refresh();
        // After editing, the buttons "Save" and "Cancel" disappear. If one of them had the focus, Qt has moved it to an
        // arbitrary widget.
        if (isEditingFinished && hadFocus && focusWidgetAfterEditing)
            OCContainer::focusAfterAction(focusWidgetAfterEditing);
    }

    void save(const CompletionHandler &done)
    {
        const auto runAfterSave = std::exchange(afterSave, {}); // if saving fails, it is never run
        const auto handleSaved = [this, done, runAfterSave, isAdded = isNew(record)](const T &saved) {
            show(saved);
            const auto savedKey = value(QVariant::fromValue(saved), table.recordStore.key);
            rowKeyToSelect = valueToText(savedKey);
            const bool hasServerReturnedKey = !rowKeyToSelect.isEmpty();
            if (!hasServerReturnedKey && list)
                rowKeysBeforeReload = list->grid->rowKeys(); // the new row will be the one that isn't among them
            done();
            const bool isListFocused = focusWidgetAfterEditing && focusWidgetAfterEditing->hasFocus();
            if (isAdded && isListFocused)
                Q_EMIT this->recordAdded();
            runAfterSave();
        };
        const ActionCallScope scope(done.failureCallback()); // also reports failures that the store doesn't handle
        table.recordStore.save({fields}, {this, handleSaved});
    }

    Table table;
    T record;
    bool isInEditMode = false;
    QString rowKeyToSelect; // of the record to select after the list is reloaded
    // The keys of the list's rows before it shows a new record. Set if the server has saved the record without
    // returning its id. After the list is reloaded, the new record is the row whose key isn't in this set.
    std::optional<QSet<QString>> rowKeysBeforeReload;
    QPointer<ListView> list;
    Callback<> afterSave;                      // runs after saving, for example to leave the screen
    QPointer<QWidget> focusWidgetAfterEditing; // gets the focus when the user has finished editing
    StaleReplyFilter latestRequest;
    // While a record is being loaded, the previous one stays visible, but its actions are disabled. If loading takes
    // longer than this time, the form is cleared.
    QTimer slowLoadClearTimer;
};

// A screen with a list and the record of its selected row next to it. HistroyClient is the base class of all screens.
// Many screens consist only of this:
//
//     struct SalesPeople : ListWithFormScreen<SalesMan>
//     {
//         SalesPeople()
//             : ListWithFormScreen({.source = "list_salesman_f",
//                                   .columns = {{"code", "code", 90}, {"name", "name", 170}}},
//                                  {.fields = {...}, .createRecord = ..., .recordStore = ...})
//         {}
//     };
template <class T>
class ListWithFormScreen : public HistroyClient
{
public:
    using Form = RecordForm<T>;
    ListWithFormScreen(const ListView::Table &listDefinition, const typename Form::Table &formDefinition,
                       int pairsPerRow = 2)
    {
        createListAndForm(listDefinition, formDefinition);
        const int listStretch = 2, formStretch = 2 * pairsPerRow; // the list is as wide as one caption with its field
        Column{{Row{noMargin, {list, listStretch}, {form->page(pairsPerRow), formStretch}}, 1}}.attachTo(this);
    }

    void opened() override
    {
        refresh();
        list->setFocus();
    }
    void refresh() override { form->discardEditsAndReloadList(); }

protected:
    // Use this constructor and createListAndForm() for a screen with its own layout, or if its tables refer to members
    // of the screen.
    ListWithFormScreen() = default;
    void createListAndForm(const ListView::Table &listDefinition, const typename Form::Table &formDefinition)
    {
        setRefreshButtonEnabled(true);
        list = new ListView(listDefinition);
        form = new Form(this, formDefinition);
        form->bindToList(list);
    }

    // Moves the search fields to the top of the screen, where they have more space than above the list.
    void moveSearchToTop()
    {
        insertWidgetAtTop(list->searchBar);
        this->connect(form, &ActionList::statesUpdated, list->searchBar,
                      [this] { list->searchBar->setEnabled(!form->isEditing()); });
    }
    // Inserts a widget above the list and the form, such as tabs that select the rows of the list.
    void insertWidgetAtTop(const LayoutItem &item)
    {
        static_cast<QBoxLayout *>(layout())->insertWidget(0, item.widget);
    }

    ListView *list = nullptr;
    Form *form = nullptr;
};
