#pragma once

#include "base/callback.h"
#include "base/rows.h"

#include <array>

class QWidget;
class SuggestDataGrid;

// How the records of one kind of code are found, shown and taken. The list under a code field and the description in
// it read the same row; suggest_lists.h has them. Fields are read by name, from records and maps alike.
struct CodeList
{
    struct Column
    {
        const char *field = nullptr;
        const char *title = nullptr;
        int width = 80;
        QVariant (*text)(const QVariant &row) = nullptr;
    };

    const char *key = "code"; // what the field holds
    const char *descript = "descript|descriptEn";
    std::array<const char *, 2> match{"descriptEn", "descript"}; // may begin with the typed text, as the key may
    std::array<Column, 5> columns{{{"code", "code", 90}, {"descript|descriptEn", "descript", 230}}};

    bool multiple = false;        // several codes, separated by ","
    bool tree = false;            // rows with a list "children" are categories
    bool needsOkButton = false;   // a click only selects, and OK takes
    bool hasNames = false;        // names are typed here though no column says so
    bool acceptsAnyText = false;  // any text will do, the list only offers some
    bool isServerSearch = false;  // the server has found the rows by the typed text, and the first one is offered
    bool hidesCode = false;       // the code is a number that says nothing: the description takes its place
    bool acceptsUnlisted = false; // a code that the list doesn't have stays, too, such as that of somebody who has left

    // The same list for a field that takes others: new SuggestDataInput(SuggestUser.orOthers(), users)
    constexpr CodeList acceptingUnlisted() const
    {
        auto list = *this;
        list.acceptsUnlisted = true;
        return list;
    }

    // Then input methods work.
    constexpr bool acceptsNames() const
    {
        return hasNames || std::any_of(columns.begin(), columns.end(), [](const Column &column) {
                   const auto isName = [](const char *text) { return text && std::string_view(text) == "name"; };
                   return isName(column.field) || isName(column.title);
               });
    }

    // Asks the server for the description of a code that isn't in the list. Such a code stays.
    void (*translate)(const QString &code, const Callback<QString> &description) = nullptr;
    // Enter takes no longer code in place of one that the hotel has, and the list lacks now. A halted one is still in
    // the table of the rows, or where this says: "CodeReason" is a table, "rate_code" a catalogue of TranslateTable.
    const char *allCodesSource = nullptr;
    // The hotel is asked for what the workstation doesn't keep, such as a room that is taken.
    void (*exists)(const QString &code, const Callback<bool> &answer) = nullptr;
    // What stands above the list, such as boxes that narrow it.
    QWidget *(*controls)(SuggestDataGrid *panel) = nullptr;
};

// The records that a code field offers, whatever their type.
class SuggestDatas
{
public:
    SuggestDatas() = default;
    SuggestDatas(const QVariantList &rows)
        : rows(rows)
    {}
    template <IsRecord T>
    SuggestDatas(const QList<T> &records)
        : rows(toVariantRows(records))
    {}

    QVariantList rows{};
};

// Looks typed texts up in the records of a list, fast enough for each key press.
class CodeLookup
{
public:
    explicit CodeLookup(const CodeList &list, const QVariantList &rows = {});

    const QVariantList &rows() const { return topRows; }
    // The record with exactly this code, whatever its case; nothing without one.
    QVariant find(const QString &code) const;
    // The records of one code, or of several where the list takes them; unknown ones are added to `invalid`.
    QVariantList find(const QString &codes, QStringList *invalid) const;
    // The only record that has the whole text as its description.
    QVariant findByDescription(const QString &text) const;
    // The record that a typed text points at: the exact code first, then the first beginning of a code or description
    // among those that are shown.
    QVariant suggest(const QString &text, const std::function<bool(const QVariant &row)> &shown = {}) const;
    // The categories around a record, the outermost first.
    QVariantList parentCategories(const QVariant &row) const;

private:
    struct Entry
    {
        QVariant row;
        int parent;
        std::array<QString, 3> texts; // the code and what else may match, in capitals
    };
    void add(const QVariantList &rows, int parent);

    CodeList list;
    QVariantList topRows;
    std::vector<Entry> entries;
};

// The text that stands for the records in the field, and their descriptions.
QString codesOf(const CodeList &list, const QVariantList &rows);
QString descriptionOf(const CodeList &list, const QVariantList &rows);
// Whether the workstation knows such a code, halted or not, where the row comes from.
bool isKnownCode(const CodeList &list, const QString &code, const QVariant &row);
