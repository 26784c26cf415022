#pragma once

#include "base/callback.h"
#include "base/record.h"
#include "ui/forms/field_error.h"
#include "ui/forms/layout.h"

#include <QVariant>

class QAbstractButton;

// Locks a control for a reason, or removes the reason. A control can be locked for several reasons, and is unlocked
// when the last one is removed:
//     setLocked(price, "card", !stay.masterBase.memberNo.isEmpty());
// A locked text can still be read and copied, but Tab skips it. Other controls are disabled.
void setLocked(QWidget *control, const QByteArray &reason, bool locked = true);
bool isLocked(const QWidget *control);

class FieldTable;

// A rule of a field, as a function. It may take the form as an additional parameter, to read other fields: [] { ... }
// or [](const FieldTable &form) { ... }
template <class Result, class... Value>
class FieldRuleFunction
{
public:
    FieldRuleFunction() {}
    // For a rule without the parameter `form`.
    template <class F>
    requires std::is_invocable_r_v<Result, F, const Value &...> FieldRuleFunction(F rule)
    {
        if constexpr (requires { rule.target_type(); }) // only a std::function has it
            if (!rule) // an empty one must not be wrapped, so that operator bool() returns false
                return;
        run = [rule = std::move(rule)](const Value &...value, const FieldTable &) { return rule(value...); };
    }
    // For a rule with the parameter `form`.
    template <class F>
    requires std::is_invocable_r_v<Result, F, const Value &..., const FieldTable &> FieldRuleFunction(F rule)
        : run(std::move(rule))
    {}
    explicit operator bool() const { return bool(run); }
    Result operator()(const Value &...value, const FieldTable &form) const { return run(value..., form); }

private:
    std::function<Result(const Value &..., const FieldTable &)> run;
};

// A rule for the last field of a range, such as the departure. It names the first field, such as the arrival. The end
// must not be before the beginning. If the fields contain times, it must be later.
struct RangeStartFieldLink
{
    const char *field = nullptr; // the name of the first field
    const char *reversedRangeError = "begin_date_error";
    // Whether days after the end are also disabled in the calendar of the first field.
    bool disablesDaysAfterEnd = false;
};

// Optional rules of a field. Write FieldRules{.check = ...} rather than {.check = ...}, so that the compiler reports a
// misspelt rule in the right line.
struct FieldRules
{
    // Returns the error for an invalid value, as a text or its language key; empty if the value is valid.
    FieldRuleFunction<QString, QVariant> check{};
    const char *emptyError = nullptr;       // error for an empty field; use this instead of required() if zero is valid
    const char *unknownCodeError = nullptr; // error for a code that isn't in the field's list
    // Set if this field is the end of a range. Disables earlier days in its calendar.
    RangeStartFieldLink rangeStartField{};
    // Formats the value for a label. A label without a field name gets the whole record.
    std::function<QString(const QVariant &value)> text{};
    const char *requiredPermission = nullptr; // without this permission the field is read-only
    QList<QByteArray> possibleLockReasons{};  // the reasons of FieldTable::lock() that lock this field
    std::function<void()> onEdited{};
    bool takesWholeRow = false;         // no other field is placed in the same line of the form
    FieldRuleFunction<bool> isShown{};  // a hidden field is neither validated nor saved
    bool isBesidePreviousField = false; // placed beside the previous field; its caption, such as "to", is between them
    // A widget in place of the caption. If it is an unticked checkbox, the field is disabled, and neither validated nor
    // saved.
    QWidget *captionWidget = nullptr;
    bool isSetByServer = false;      // the server sets this field: it is shown, but never saved
    FieldTable *innerForm = nullptr; // if the control contains a form of its own: submitted together with this one
};

// Returns a check that rejects an empty text and zero with the error `reason`.
std::function<QString(const QVariant &value)> required(const char *reason);
// Returns a check that rejects the field with the error `reason` unless `isValid` returns true.
std::function<QString(const QVariant &value)> errorUnless(const char *reason, std::function<bool()> isValid);

inline constexpr const char *noCaption = nullptr;

struct FormField
{
    // The path in the record, such as "masterGuest.name". A field without a name isn't saved. Two fields may have the
    // same name if one of them is hidden, or if each shows a part of the value, such as a date and its time.
    QByteArray name;
    const char *caption; // `noCaption` if the control has its own text, such as a checkbox
    QWidget *control;
    FieldRules rules{};
};

// The user's edits in one form, or in several forms for the same record.
struct FormEdits
{
    QVariant original; // the record as it was shown
    QVariant record;   // the same record with the edits
    struct Edit
    {
        QPointer<FieldTable> form;
        QByteArray name;
        QString caption;
        QVariant originalValue, editedValue;
        bool isCheckBox; // never a conflict: if the user and a colleague have changed it, both have chosen the same
    };
    QList<Edit> edits{};

    // Merges the edits into `serverRecord` and passes the result to `onMerged`. If a colleague has changed the same
    // field, first asks the user whether to overwrite that change:
    // - No: shows the colleague's value in the form, and calls `onDeclined`.
    // - Yes: passes the edits to `onOverwriteConfirmed`, which can fetch the record again, because it may have changed
    //   during the question. If there is no such callback, passes the merged record to `onMerged`.
    void mergeOrAskOnConflict(const QVariant &serverRecord, const Callback<QVariant> &onMerged,
                              const Callback<> &onDeclined = {},
                              const Callback<FormEdits> &onOverwriteConfirmed = {}) const;
};

// Shows a toast that the user's edits aren't saved. It is hidden at the next save.
void showNotSavedToast();
void hideNotSavedToast();

// Asks whether to overwrite values that a colleague has changed since the record was loaded. `changed` is the text that
// lists them.
// After the answer No, a toast says that nothing was saved.
void confirmOverwritingServerChanges(const QString &changed, const Callback<> &yes, const Callback<> &no = {});

// How many fields with their captions stand side by side in a form.
enum FieldsPerLine { OneFieldPerLine = 1, TwoFieldsPerLine, ThreeFieldsPerLine };
// After KeepLastLineOpen, the fields of the next FieldTable in the same layout continue the last line.
enum LastLine { EndLastLine, KeepLastLineOpen };

// A form, defined by a list of its fields:
//
//     fields = new FieldTable(this, {
//         {"masterGuest.name", "name_colon", new QLineEdit, FieldRules{.check = required("name_not_null")}},
//         {"masterBase.market", "market", new CodeBaseInput("market_code"),
//          FieldRules{.unknownCodeError = "no_market"}},
//         {"masterBase.rmno", "room_no", room,
//          FieldRules{.possibleLockReasons = {"inHouse"}, .onEdited = [this] { priceRoom(); }}},
//         {"masterBase.arr", "arr_date", new DateField},
//         {"masterBase.dep", "dep_date", new DateField, FieldRules{.rangeStartField = {"masterBase.arr"}}},
//         {"masterBase.remark", "remark", new TextAreaCanEnter,
//          FieldRules{.requiredPermission = "recept!remark", .takesWholeRow = true}},
//         {"masterBase", "create_colon", new QLabel, FieldRules{.text = createdByText}},
//     });
//     Column{fields->form(TwoFieldsPerLine), stretch}.attachTo(this);
//
//     fields->show(stay); // doesn't count as an edit
//     fields->lock("inHouse", stay.masterBase.sta == StaySta::IN_HOUSE);
//     FieldTable::submit<FMasterDto>({fields}, {this, [](const FMasterDto &before, const FMasterDto &edited) { ... }});
//
// The record may also be a map. To save changes of an existing record, use a RecordStore (record_store.h). Most forms
// don't need to call these functions themselves, because RecordForm (app/records/record_form.h) and FormDialog
// (form_dialog.h) do it.
class FieldTable : public QObject
{
    Q_OBJECT

public:
    FieldTable(QObject *owner, const QList<FormField> &definitions);

    // Returns a new layout with all fields. Call only one of form(), formForDialog() and addFieldsToLayout(), and only
    // once.
    FullWidthForm form(int fieldsPerLine = OneFieldPerLine) const;
    // Like form(), but with less space at the top, because the title of a dialog already has space below it.
    FullWidthForm formForDialog(int fieldsPerLine = OneFieldPerLine) const;
    // Adds all fields to a layout that may already contain others.
    void addFieldsToLayout(FormLayout *form, int fieldsPerLine = OneFieldPerLine,
                           LastLine lastLine = EndLastLine) const;

    // Validates one form, or several forms for one record, and calls `then` with the edits. First waits for the replies
    // to requests that the edits have triggered, for example in an `onEdited` rule. `then` isn't called:
    // - if a field is invalid
    // - if a question, a window or another record has appeared during the wait
    // If no record was shown before, the edits are passed as a map.
    static void submit(const QList<FieldTable *> &forms, const Callback<FormEdits> &then);
    static void submit(const QList<FieldTable *> &forms, const Callback<> &then)
    {
        submit(forms, Callback<FormEdits>{forms.first(), [then](const FormEdits &) { then(); }});
    }
    template <class T>
    static void submit(const QList<FieldTable *> &forms, const Callback<T, T> &then)
    {
        submit(forms, {forms.first(), [then](const FormEdits &formEdits) {
                           then(formEdits.original.template value<T>(), formEdits.record.template value<T>());
                       }});
    }
    // Calls `then` when all requests that edits on the screen have triggered are answered. Unlike submit(), doesn't
    // check the rules of the fields. For a screen that updates its record while the user types.
    static void finishEdits(QWidget *screen, const Callback<> &then);
    // Calls `then` when the lists needed to validate the typed codes are loaded, or when the user cancels the wait.
    // Used before the user leaves the screen.
    static void runAfterCodesLoaded(QWidget *screen, const Callback<> &then);
    // Call this if it is unknown whether the last save has reached the server. Before this record is saved again, the
    // user is asked whether to send it again.
    void markSaveOutcomeUnknown() { isSaveOutcomeUnknown = true; }
    bool hasUnknownSaveOutcome() const { return isSaveOutcomeUnknown; }

    // Shows the record in the fields. If a field already shows the value, its cursor doesn't move.
    template <class T>
    void show(const T &record)
    {
        showRecord(QVariant::fromValue(record));
    }
    // Writes the edited fields into `record`. For screens that update their record while the user types; other forms
    // use submit().
    template <class T>
    void writeEditsTo(T &record)
    {
        auto editedRecord = QVariant::fromValue(record);
        if (writeEdits(editedRecord))
            record = editedRecord.template value<T>();
    }
    // Writes all fields into `record`, including those that the user hasn't edited. For new records.
    template <class T>
    void writeAllFieldsTo(T &record)
    {
        constexpr bool includesUnedited = true;
        auto editedRecord = QVariant::fromValue(record);
        if (writeEdits(editedRecord, includesUnedited))
            record = editedRecord.template value<T>();
    }

    // Shows a record that was changed outside of this form. If the user is typing in a field, its text stays.
    template <class T>
    void showChangesMadeOutsideForm(const T &record)
    {
        constexpr bool onlyChanges = true;
        showRecord(QVariant::fromValue(record), onlyChanges);
    }
    // Writes only the field `name` into `record`, while the user is still editing other fields.
    template <class T>
    void writeFieldTo(T &record, const QByteArray &name)
    {
        auto editedRecord = QVariant::fromValue(record);
        if (setValue(editedRecord, name, value(name)))
            record = editedRecord.template value<T>();
    }

    QWidget *control(QByteArrayView name) const;
    // Returns the value without surrounding spaces, except in a password. If the field is hidden, returns an invalid
    // QVariant.
    QVariant value(QByteArrayView name) const;
    QString text(QByteArrayView name) const { return value(name).toString(); }
    // Sets a value that the program has computed. It is saved like the user's input, but `onEdited` isn't called.
    void set(QByteArrayView name, const QVariant &value);
    void clear();
    // Evaluates the `isShown` rules again. Call this if they depend on something outside of the form that has changed.
    void updateVisibility();
    // Whether the fields differ from the record that was shown last, so that the user has edits to lose.
    bool isModified() const { return countModifiedFields() > 0; }
    int countModifiedFields() const;

    // Locks or unlocks the fields that have this reason among their `possibleLockReasons`.
    void lock(const QByteArray &reason, bool locked);
    // Locks every field, even if its rules don't list this reason.
    void lockAllFields(const QByteArray &reason, bool locked);
    void focusFirstField();
    // Whether submit() would accept all values.
    bool isValid() const;
    void clearErrors();
    // Keeps the errors of texts that were rejected when the user left the field.
    void clearErrorsFromSaving();

Q_SIGNALS:
    // Emitted only when the user edits a field, not when the program shows a record or a code list is loaded.
    void edited(const QByteArray &name);
    // Emitted when the user has declined to overwrite a colleague's change, and the form shows it.
    void serverValueAccepted();

private:
    friend class Step; // calls validate(), which doesn't wait for replies
    friend struct FormEdits;
    // A field and its current state.
    struct Field : FormField
    {
        QVariant storedValue{};            // the value in the record
        QVariant originalShownValue{};     // the same value, as the control returns it
        QVariant reportedValue{};          // the value for which `onEdited` was called last
        QVariantList reportedItems{};      // the records selected at that time; several records may have the same code
        bool isEdited = false;             // stays true if the user types the original value again
        bool wasInactiveWhenShown = false; // isInactive() at the time when the record was shown
        bool wasTypeMatchChecked = false;  // the program has checked that the record can store the value
        const QAbstractButton *enablingCheckBox = nullptr; // the checkbox that enables this field
        bool hasCaption() const;
        // Whether the field is hidden by its rule, or disabled by its unticked checkbox.
        bool isInactive() const;
        bool isUserTyping() const;
    };
    // What leads to the call of reportEditIfChanged(): a signal of the field's control, or a submit of the form.
    enum EditSource { ControlSignal, Submit };
    // With `onlyChanges`, keeps the text of each field whose value in the record hasn't changed, and the text that the
    // user is still typing.
    void showRecord(const QVariant &record, bool onlyChanges = false);
    void showField(Field &field, const QVariant &record, bool onlyChanges = false);
    // The part of showField() for fields with a name. A label without a name shows the whole record.
    void showValueOfNamedField(Field &field, const QVariant &record, bool onlyChanges);
    // Returns whether a value was written.
    bool writeEdits(QVariant &record, bool includesUnedited = false);
    // Returns false for inactive fields, labels and fields that the server sets.
    static bool isWrittenToRecord(const Field &field);
    static QList<FieldTable *> listFormsAndInnerForms(QList<FieldTable *> forms);
    static void validateAndPassEdits(const QList<FieldTable *> &forms, const Callback<FormEdits> &then);
    // Rejects the first invalid field.
    bool validate();
    void collectEdits(FormEdits &formEdits);
    // Replaces the user's edit with the server's value.
    void acceptServerValue(QByteArrayView name, const QVariant &serverRecord);
    void reportEdits(); // calls reportEditIfChanged() for all fields
    // Calls `onEdited` if the user has changed the value since the last call.
    void reportEditIfChanged(Field &field, EditSource source);
    QString errorOf(const Field &field) const;
    void updateSelectableDateRanges();
    void writeToControl(Field &field, const QVariant &value);
    const Field *findField(QByteArrayView name) const;

    static QList<QPointer<FieldTable>> allFieldTables; // of all screens

    std::vector<Field> fields;
    QVariant shownRecord;           // the record that was shown last
    bool isUpdatingControl = false; // the program sets a value, so the control's signals aren't edits of the user
    bool isHandlingEdit = false;    // other fields are being updated as a result of an edit
    bool isSaveOutcomeUnknown = false;
};
