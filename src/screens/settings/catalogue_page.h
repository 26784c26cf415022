#pragma once

#include "app/records/record_form.h"
#include "hotel/calls/common_service.h"
#include "hotel/staff/session.h"
#include "screens/settings/code_pages.h"

class SuggestDataInput;

namespace Catalogue {

inline constexpr auto codeEditPermission = "sys!code";
extern const QList<GridColumn> defaultColumns;

// Creates a note above the fields. It says if the user isn't allowed to change codes. With `showsGroupNote`, it also
// says if the code belongs to the hotel group.
FormField createPermissionNote(bool showsGroupNote);
FieldRules createRulesForCodeField();
QList<FormField> createCodeAndNameFields(const char *missingDescriptionError = "input_descript");
QList<FormField> createSortAndHaltFields();
// Creates a field that offers the codes of a list on the server. `condition` is an SQL condition for these codes.
SuggestDataInput *createCodeInput(const char *list, const char *condition = nullptr);

// Returns a callback that shows the text for a moment, and then calls `done`.
Callback<> createToastCallback(const char *textKey, const Callback<> &done);

// Returns the action that deletes a record after a question. `nameIfDeletable` returns the name for this question, or
// an empty text if the record can't be deleted.
template <class T>
Action<T> createDeleteAction(std::function<void(const T &, const Callback<> &)> remove,
                             std::function<QString(const T &)> nameIfDeletable)
{
    return {.caption = "delete_label",
            .icon = "delete",
            .isEnabled = [nameIfDeletable](const T &code) { return !nameIfDeletable(code).isEmpty(); },
            .question =
                [nameIfDeletable](const T &code) { return Language::text("catalogue_delete", nameIfDeletable(code)); },
            .execute =
                [remove = std::move(remove)](const T &code, const CompletionHandler &done) {
                    remove(code, createToastCallback("delete_successs", done));
                }};
}

using CodeSource = std::function<void(const CodeCatalogue &, const ListCallback &)>;
// Returns a function that queries a list of the server.
CodeSource createServerCodeSource(const char *list);

// Disables the buttons for users who may not change codes. The note above the fields tells them why.
template <class T>
struct CodeForm : RecordForm<T>
{
    using RecordForm<T>::RecordForm;

protected:
    QList<ActionState> computeActionStates() const override
    {
        auto states = RecordForm<T>::computeActionStates();
        for (auto &state : states)
            state.enabled &= UserManager::hasRights(codeEditPermission);
        return states;
    }
};

template <class T>
class Page : public CodePage
{
public:
    struct Config
    {
        CodeSource fetchCodes;
        QList<FormField> fields;
        // `before` is the record without the user's edits. It is empty if the user is adding a code.
        std::function<void(const T &input, const T &before, const Callback<> &saved)> save;
        QList<Action<T>> actions;
        std::function<T()> createRecord;
        QList<GridColumn> columns = Catalogue::defaultColumns;
        // The field that identifies a record. For a nested field such as "roomNo.code", the rows have the field "code".
        const char *identity = "code";
        std::function<T(const QVariant &row)> rowToRecord = toRecord<T>;
        bool savesUnchangedRecords = false, allowsMultiSelection = false, showsNoteForGroupCodes = true;
        const char *changeInfoRecordName = ""; // the nested record with the users who created and changed the code
    };
    // `createConfig` returns the page's configuration. It receives the page, so that functions in the configuration can
    // ask for the displayed record.
    explicit Page(const std::function<Config(const Page *)> &createConfig)
        : config(createConfig(this))
        , list(new ListView({.source = [this](const ListCallback &answer) { config.fetchCodes(*catalogue, answer); },
                             .columns = config.columns,
                             .identity = rowFieldOfIdentity().constData(),
                             .allowsMultiSelection = config.allowsMultiSelection}))
        , form(new CodeForm<T>(
              this, {.fields = QList<FormField>{createPermissionNote(config.showsNoteForGroupCodes)} + config.fields,
                     .createRecord = config.createRecord,
                     .additionalActions = config.actions,
                     .recordStore = createRecordStore(),
                     .load = [this](const QVariant &row, const auto &found) { found(config.rowToRecord(row)); },
                     .changeInfoRecordName = config.changeInfoRecordName}))
    {
        form->bindToList(list);
        this->connect(form, &ActionList::statesUpdated, form->fields,
                      &FieldTable::updateVisibility); // the note depends on the record
        constexpr int fieldsPerRow = 1;
        Row{noMargin, {list, 2}, {form->page(fieldsPerRow), 3}}.attachTo(this);
    }

    void show(const CodeCatalogue &newCatalogue) override
    {
        catalogue = &newCatalogue;
        list->clear();
        form->show(T()); // empty until a code is selected
        form->fields->updateVisibility();
        list->search();
    }
    void reload() override { form->discardEditsAndReloadList(); }
    bool showsCatalogueWithCode(const char *code) const { return catalogue && qstrcmp(catalogue->code, code) == 0; }
    const char *catalogueCode() const { return catalogue->code; }
    const T &shownRecord() const { return form->shownRecord(); }
    QVariantList selected() const { return list->selected(); }

private:
    // Returns "code" for "roomNo.code".
    QByteArray rowFieldOfIdentity() const { return QByteArray(config.identity).split('.').last(); }
    // To find the current version of a code, the store fetches all codes of the catalogue.
    RecordStore<T> createRecordStore() const
    {
        using Saved = typename RecordStore<T>::SaveCallback;
        const auto keyOf = [this](const T &record) { return value(QVariant::fromValue(record), config.identity); };
        const auto find = [this, keyOf](const T &record, const Callback<std::optional<T>> &current) {
            const auto findRecord = [this, keyOf, key = keyOf(record), current](const Container &codes) {
                for (const auto &row : codes.results) {
                    const auto code = config.rowToRecord(row);
                    if (keyOf(code) == key)
                        return current(code);
                }
                current(std::nullopt); // deleted meanwhile
            };
            config.fetchCodes(*catalogue, Callback<Container>{this, findRecord});
        };
        const auto save = [save = config.save](const T &input, const T &before, const Saved &saved) {
            save(input, before, createToastCallback("comm_save_success", saved));
        };
        return {.find = find,
                .add = [save](const T &input, const Saved &saved) { save(input, T(), saved); },
                .update = save,
                .key = config.identity,
                .savesUnchangedRecords = config.savesUnchangedRecords};
    }

    // Set by show(), before anything is loaded. Declared before `config`, whose fields use it.
    const CodeCatalogue *catalogue = nullptr;
    const Config config;
    ListView *const list;
    CodeForm<T> *const form;
};

CodePage *createRoomPage();
CodePage *createRoomTypePage();

} // namespace Catalogue
