#pragma once

#include "base/callback.h"
#include "base/rows.h"

#include <array>

class QWidget;
class SuggestDataGrid;

// Describes one kind of code, such as room types: how a code field searches, displays and selects its records. The
// field shows a list of the records below it, and the description of the selected one beside the code. The records can
// be of any type or maps, because their fields are read by name. suggest_lists.h defines a CodeListDefinition for each
// kind.
struct CodeListDefinition
{
    struct Column
    {
        const char *field = nullptr;
        const char *title = nullptr;                     // a language key; null if the element isn't used
        int width = 80;                                  // in points
        QVariant (*text)(const QVariant &row) = nullptr; // optional: computes what the column shows
    };

    const char *key = "code"; // the field that holds the code
    // The field that holds the description, or two of them with "|": the first one is in Chinese, the other in English.
    const char *descript = "descript|descriptEn";
    // Besides the code, these fields are searched for the typed text. A record matches if one of them begins with it.
    std::array<const char *, 2> searchedFields{"descriptEn", "descript"};
    std::array<Column, 5> columns{{{"code", "code", 90}, {"descript|descriptEn", "descript", 230}}};

    bool acceptsMultipleCodes = false; // the field may contain several codes, separated by ","
    bool hasCategories = false;        // a row whose field "children" is a list is a category
    bool needsOkButton = false;        // a click selects a row, but only the OK button below the list accepts it
    bool acceptsNamesWithoutNameColumn = false; // makes acceptsNames() true if no column is called "name"
    bool acceptsAnyText = false;                // the value is a text and not a code; the list only makes suggestions
    bool isServerSearch = false; // the server searches for the typed text; the first row that it returns is highlighted
    bool inputHidesCode = false; // the code is a meaningless number; the field shows the description
    bool acceptsUnlistedCodes = false; // the field keeps a code that isn't in the list, such as a former employee's
    // For codes under which money is posted, that is, entered in an account, such as ways of payment. After an invalid
    // code, the field becomes empty. Other fields restore the previous code, but here the user might then post money
    // under it without noticing.
    bool isForMoneyPosting = false;

    // Returns a copy of this list for a field that also accepts codes that aren't in the list:
    //     new SuggestDataInput(SuggestUserList.copyAcceptingUnlistedCodes(), users);
    constexpr CodeListDefinition copyAcceptingUnlistedCodes() const
    {
        auto list = *this;
        list.acceptsUnlistedCodes = true;
        return list;
    }

    // Whether the user may type names. Then the field allows an input method, which Chinese names need.
    constexpr bool acceptsNames() const
    {
        const auto isName = [](const char *text) { return text && std::string_view(text) == "name"; };
        // Some records have the name in another field, such as "descript". Then only the column's title is "name".
        const auto isNameColumn = [&](const Column &column) { return isName(column.field) || isName(column.title); };
        return acceptsNamesWithoutNameColumn || std::any_of(columns.begin(), columns.end(), isNameColumn);
    }

    // Optional. If this function is set, the field also accepts codes that aren't in the list.
    void (*fetchDescriptionOfUnlistedCode)(const QString &code, const Callback<QString> &description) = nullptr;
    // The table that also contains disabled codes, which the list doesn't show. If the user types the disabled code "1"
    // and presses Enter, the field finds it there. Otherwise, it would replace "1" by the listed code "10".
    // The name is a record type, such as "CodeReason", or a catalogue of TranslateTable, such as "rate_code". If it is
    // null, the record type of the rows is used.
    const char *tableIncludingDisabledCodes = nullptr;
    // Optional. Asks the server whether a code exists that isn't in the list, such as the number of an occupied room.
    // If it exists, Enter doesn't replace it by a longer code of the list.
    void (*checkUnlistedCodeExists)(const QString &code, const Callback<bool> &answer) = nullptr;
    // Optional. Creates controls above the list, such as checkboxes that filter it.
    QWidget *(*createFilterControls)(SuggestDataGrid *panel) = nullptr;
};

// The records that a code field offers. Converts from a list of any record type.
class SuggestedRecords
{
public:
    SuggestedRecords() = default;
    SuggestedRecords(const QVariantList &rows)
        : rows(rows)
    {}
    template <IsRecord T>
    SuggestedRecords(const QList<T> &records)
        : rows(toVariantRows(records))
    {}

    QVariantList rows{};
};

// Searches the records of a code field. Indexes them first, so that a search is fast enough to run on each key press.
class SearchableCodeRecords
{
public:
    explicit SearchableCodeRecords(const CodeListDefinition &list, const QVariantList &rows = {});

    const QVariantList &topLevelRows() const { return topLevelCodeRows; }
    // Returns the record with exactly this code, ignoring case. If users don't know the codes of this list, also finds
    // the record by its description.
    QVariant find(const QString &code) const;
    // Returns the records of one code, or of several codes separated by ",". Appends unknown codes to `invalid`, unless
    // that is null.
    QVariantList findAll(const QString &codes, QStringList *invalid = nullptr) const;
    // Returns those of the codes, separated by ",", that aren't in the list.
    QStringList findUnlistedCodes(const QString &codes) const;
    // Returns the record with exactly this description, or an invalid value if there are none or several.
    QVariant findByExactDescription(const QString &text) const;
    // Returns the record to highlight while the user types: the one with exactly this code, or else the first one whose
    // code or description begins with the text and for which `isShown` returns true.
    QVariant findBestMatch(const QString &text, const std::function<bool(const QVariant &row)> &isShown = {}) const;
    // Returns the categories that contain the record, beginning with the outermost one.
    QVariantList categoriesOfRow(const QVariant &row) const;

private:
    struct Entry
    {
        QVariant record;
        int parentIndex;                    // index of the category in `entries`, or -1
        std::array<QString, 3> searchTexts; // the code and the two `searchedFields`, in upper case

        const QString &code() const { return searchTexts[0]; }
        bool hasDescription(const QString &text) const { return searchTexts[1] == text || searchTexts[2] == text; }
    };
    void addEntries(const QVariantList &rows, int parentIndex = -1);
    // Returns an invalid value if there are none or several.
    QVariant findOnlyRecordWithDescription(const QString &normalizedDescription) const;

    CodeListDefinition list;
    QVariantList topLevelCodeRows;
    std::vector<Entry> entries;
};

// Return the codes or the descriptions of these records, separated by ",".
QString joinCodes(const CodeListDefinition &list, const QVariantList &rows);
QString joinDescriptions(const CodeListDefinition &list, const QVariantList &rows);
// Whether the code exists in the workstation's code tables, even if it is disabled. `row` is any record of the list.
// Its type determines the table if the list has no `tableIncludingDisabledCodes`.
bool isCodeInLocalTables(const CodeListDefinition &list, const QString &code, const QVariant &row);
