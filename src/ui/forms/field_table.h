#pragma once

#include "base/callback.h"
#include "base/record.h"
#include "ui/forms/field_error.h"
#include "ui/forms/layout.h"

#include <QVariant>

class QAbstractButton;

// Holds a control back for a reason; it is free when the last one goes:
//     setLocked(price, "card", guest.hasCard());
// A text stays readable, but Tab passes it; everything else is disabled.
void setLocked(QWidget *control, const QByteArray &reason, bool locked = true);
bool isLocked(const QWidget *control);

class FieldTable;

// A rule of a field, which may look at the others: [] { ... } or [](const FieldTable &form) { ... }
template <class Result, class... Value>
class FieldRule
{
public:
    FieldRule() {}
    template <class F>
    requires std::is_invocable_r_v<Result, F, const Value &...> FieldRule(F rule)
    {
        if constexpr (requires { rule.target_type(); }) // a std::function may hold nothing
            if (!rule)
                return;
        run = [rule = std::move(rule)](const Value &...value, const FieldTable &) { return rule(value...); };
    }
    template <class F>
    requires std::is_invocable_r_v<Result, F, const Value &..., const FieldTable &> FieldRule(F rule)
        : run(std::move(rule))
    {}
    explicit operator bool() const { return bool(run); }
    Result operator()(const Value &...value, const FieldTable &form) const { return run(value..., form); }

private:
    std::function<Result(const Value &..., const FieldTable &)> run;
};

// The field in which a range begins, and why one that ends before is refused. Days may be the same, times may not.
struct RangeBegin
{
    const char *field = nullptr;
    const char *reversedError = "begin_date_error";
    bool limitsBothFields = false; // its calendar offers no day after the end either
};

// What a field may say beside its place in the record, its caption and its control. Written with its name, FieldRules{
// .check = ...}, a misspelt rule is reported in its own line.
struct FieldRules
{
    // Why a value is refused, as a text or its key; nothing when it is right.
    FieldRule<QString, QVariant> check{};
    const char *emptyError = nullptr;       // why nothing is refused where zero is right
    const char *unknownCodeError = nullptr; // why a typed code is refused that its list doesn't have
    RangeBegin rangeBegin{}; // the field ends the range that begins there, and its calendar offers no day before
    // How a label shows the value. One without a name gets the whole record.
    std::function<QString(const QVariant &value)> text{};
    const char *permission = nullptr; // without it the user only reads the field
    QList<QByteArray> locks{};        // the reasons of FieldTable::lock() that hold it
    std::function<void()> onEdited{}; // the user gave it another value
    bool wide = false;                // has a line of the form for itself
    FieldRule<bool> isShown{};        // a hidden field is neither checked nor taken
    bool sharesCaption = false;       // shares the caption of the one before
    // In place of a caption that stays the same. A line whose box isn't ticked is disabled, and neither checked nor
    // taken.
    QWidget *header = nullptr;
    bool isSetByServer = false;      // by the server, which writes it then: it is shown, and never read back
    FieldTable *innerForm = nullptr; // stands in the field, and is submitted with it
};

// A check for a field that can't stay empty, or zero.
std::function<QString(const QVariant &value)> required(const char *reason);
// The same by a rule of its own.
std::function<QString(const QVariant &value)> required(const char *reason, std::function<bool()> isRight);

struct FormField
{
    // In the record: "remark", "masterGuest.name". A field without one only shows; of two with one name the other
    // hides, or both show a part of it.
    QByteArray name;
    const char *caption; // none where the control says what it is
    QWidget *control;
    FieldRules rules{};
};

// What was typed in a form, or in several for one record.
struct FormEdits
{
    QVariant original; // the record as it was shown
    QVariant record;   // the same with what was typed
    struct Edit
    {
        QPointer<FieldTable> form;
        QByteArray name;
        QString caption;
        QVariant before, now;
        bool isButton; // pressed, it is what it was for a colleague, or the same as here
    };
    QList<Edit> edits{};

    // Laid over the record as the hotel has it by now. Where a colleague has changed the same, the user is asked first;
    // a no takes over the colleague's value.
    void mergeInto(const QVariant &now, const Callback<QVariant> &laid, const Callback<> &takenOver = {}) const;
};

// A no has ended a save: it is said so until the next one.
void showNotSavedToast();
void hideNotSavedToast();

// Whether what was typed counts, though a colleague has changed the same meanwhile: a line for each field.
// A no saves nothing, and it is said so.
void confirmOverwrite(const QString &changed, const Callback<> &yes, const Callback<> &no = {});

// A form is a table, one row a field:
//
//     fields = new FieldTable(this, {
//         {"masterGuest.name", "name_colon", new QLineEdit, FieldRules{.check = required("name_not_null")}},
//         {"masterBase.market", "market", new CodeBaseInput("market_code"), FieldRules{.unknown = "no_market"}},
//         {"masterBase.rmno", "room_no", room, FieldRules{.locks = {"inHouse"}, .edited = [this] { priceRoom(); }}},
//         {"masterBase.arr", "arr_date", new DateField},
//         {"masterBase.dep", "dep_date", new DateField, FieldRules{.from = {"masterBase.arr"}}},
//         {"masterBase.remark", "remark", new TextAreaCanEnter, FieldRules{.right = "recept!remark", .wide = true}},
//         {"masterBase", "create_colon", new QLabel, FieldRules{.text = madeBy}},
//     });
//     Column{fields->form(2), stretch}.attachTo(this);      // two pairs a line
//
//     fields->show(stay);                                   // loading is not editing
//     fields->lock("inHouse", stay.isInHouse());
//     FieldTable::submit<FMasterDto>({fields}, {this, [](const FMasterDto &before, const FMasterDto &typed) { ... }});
//
// Records and maps do alike. What the hotel has already is changed by a Stored (stored.h). Most forms need none of
// these calls: see app/records/record_form.h for the record beside a list, and form_dialog.h for a dialog.
class FieldTable : public QObject
{
    Q_OBJECT

public:
    FieldTable(QObject *owner, const QList<FormField> &fields);

    // To be put into a layout once, alone or below what a form has already.
    WideForm form(int pairsALine = 1) const;
    // For a dialog, whose title has room of its own.
    WideForm dialogForm(int pairsALine = 1) const;
    void addTo(FormLayout *form, int pairsALine = 1, bool endsLine = true) const;

    // The one door out of a form, or of several for one record. It waits for all that follows from what was typed: the
    // field that the user is still in, codes whose list is on its way, and whatever the rules of edited fields have
    // asked the hotel, with all that follows from the answers. The window shows that it waits. Then it checks, and goes
    // on with what was typed. It ends without a word where a question or a window opens meanwhile, or where another
    // record is shown. What was never shown a record gives a map.
    static void submit(const QList<FieldTable *> &forms, const Callback<FormEdits> &then);
    static void submit(const QList<FieldTable *> &forms, const Callback<> &then)
    {
        submit(forms, Callback<FormEdits>{forms.first(), [then](const FormEdits &) { then(); }});
    }
    template <class T>
    static void submit(const QList<FieldTable *> &forms, const Callback<T, T> &then)
    {
        submit(forms, {forms.first(), [then](const FormEdits &typed) {
                           then(typed.original.template value<T>(), typed.record.template value<T>());
                       }});
    }
    // For a screen whose record follows what is typed in its steps, and which checks them one by one: it waits alike.
    static void submit(QWidget *screen, const Callback<> &then);
    // For one that is left as it is: codes count once their list is there. Who stops the waiting goes on without it.
    static void runAfterCodesLoaded(QWidget *screen, const Callback<> &then);
    // The hotel may have it already: who submits it once more is asked.
    void markOutcomeUnknown() { outcomeUnknown = true; }
    bool isOutcomeUnknown() const { return outcomeUnknown; }

    // A field that has the value already keeps its cursor.
    template <class T>
    void show(const T &record)
    {
        showRow(QVariant::fromValue(record));
    }
    // What is typed so far, for a record that follows the fields, such as a stay's; others submit() their forms.
    template <class T>
    void writeTo(T &record)
    {
        auto row = QVariant::fromValue(record);
        if (writeToRow(row))
            record = row.template value<T>();
    }
    // All that stands in the fields, for a record that is stored as a new one.
    template <class T>
    void writeAllTo(T &record)
    {
        auto row = QVariant::fromValue(record);
        if (writeToRow(row, true))
            record = row.template value<T>();
    }

    // The record has changed elsewhere. What is being typed stays, and counts when the field is left.
    template <class T>
    void showExternalChanges(const T &record)
    {
        showRow(QVariant::fromValue(record), true);
    }
    // This one alone, while others are still typed in.
    template <class T>
    void writeTo(T &record, const QByteArray &name)
    {
        auto row = QVariant::fromValue(record);
        if (setValue(row, name, value(name)))
            record = row.template value<T>();
    }

    QWidget *control(QByteArrayView name) const;
    // As it stands in the field, without the blanks around it unless it is a password; nothing of a hidden one.
    QVariant value(QByteArrayView name) const;
    QString text(QByteArrayView name) const { return value(name).toString(); }
    // What follows from something else. It is taken like a user's value, but no rule runs for it.
    void set(QByteArrayView name, const QVariant &value);
    void clear();
    // What the rules of `shows` depend on has changed outside the form.
    void updateVisibility();
    // Whether the user would lose something if the record were shown anew.
    bool isModified() const { return countModified() > 0; }
    int countModified() const;

    void lock(const QByteArray &reason, bool locked);
    // Every field, whatever its rules say.
    void lockAll(const QByteArray &reason, bool locked);
    // The first one that can be typed in.
    void focusFirst();
    // Whether submit() would refuse nothing.
    bool isValid() const;
    void clearErrors();
    void clearValueErrors(); // but for what was refused as it was left

Q_SIGNALS:
    // By the user alone: no record that is shown and no list that arrives late gets here.
    void edited(const QByteArray &name);

private:
    friend class Step; // is left before all is known
    friend struct FormEdits;
    struct Row : FormField
    {
        QVariant stored{};            // what the record has
        QVariant shown{};             // the same as the control tells it
        QVariant reported{};          // what the rules know
        QVariantList selectedItems{}; // that its code stands for
        bool isEdited = false;
        bool wasExcluded = false;                      // when the record was shown
        bool isStorageChecked = false;                 // the record keeps what is typed here
        const QAbstractButton *lineCheckBox = nullptr; // of its line
        bool isExcluded() const;
    };
    void showRow(const QVariant &record, bool onlyChanges = false);
    void showField(Row &row, const QVariant &record, bool onlyChanges);
    bool writeToRow(QVariant &record, bool all = false);
    static bool isWritable(const Row &row);
    static QList<FieldTable *> withInnerForms(QList<FieldTable *> forms);
    // Refuses the first field that isn't right.
    bool validate();
    void collectEdits(FormEdits &typed);
    void acceptServerValue(QByteArrayView name, const QVariant &now);
    void notifyAllEdits();
    void notifyEdit(Row &row, bool isHeard = false);
    QString errorOf(const Row &row) const;
    void limitRanges();
    void write(Row &row, const QVariant &value);
    const Row *row(QByteArrayView name) const;

    static QList<QPointer<FieldTable>> allTables;

    std::vector<Row> rows;
    QVariant record; // as it is shown
    bool isWriting = false;
    bool isHandlingEdit = false; // fields are shown that follow from an edited one
    bool outcomeUnknown = false;
};
