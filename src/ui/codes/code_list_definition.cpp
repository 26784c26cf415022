#include "ui/codes/code_list_definition.h"

#include "local/codes/code_table_cache.h"
#include "ui/grids/record_model.h"

// Normalizes a code or name for comparison. An input method may write wide digits: ７０３ is room 703.
static QString normalizeWidthAndCase(const QString &text)
{
    return text.normalized(QString::NormalizationForm_KC).trimmed().toUpper();
}

SearchableCodeRecords::SearchableCodeRecords(const CodeListDefinition &list, const QVariantList &rows)
    : list(list)
    , topLevelCodeRows(rows)
{
    entries.reserve(rows.size());
    addEntries(rows, -1);
}

void SearchableCodeRecords::addEntries(const QVariantList &rows, int parentIndex)
{
    for (const auto &row : rows) {
        const auto text = [&row](const char *field) {
            return field ? normalizeWidthAndCase(valueToText(value(row, field))) : QString();
        };
        const int index = int(entries.size());
        entries.push_back(
            {row, parentIndex, {text(list.key), text(list.searchedFields[0]), text(list.searchedFields[1])}});
        if (list.hasCategories)
            addEntries(value(row, "children").value<QVariantList>(), index);
    }
}

QVariant SearchableCodeRecords::find(const QString &code) const
{
    const auto key = normalizeWidthAndCase(code);
    if (key.isEmpty())
        return {};
    for (const auto &entry : entries)
        if (entry.code() == key)
            return entry.record;
    // In some lists, the code is an internal number that the user doesn't know. There, the user may also type the full
    // description, such as a name or a room number, if only one record has it.
    const auto matchesDescription = [&](const Entry &entry) { return entry.hasDescription(key); };
    const bool searchesDescriptions = list.isServerSearch || (list.acceptsMultipleCodes && list.inputHidesCode);
    return searchesDescriptions && std::ranges::count_if(entries, matchesDescription) == 1
               ? std::ranges::find_if(entries, matchesDescription)->record
               : QVariant();
}

QVariant SearchableCodeRecords::findByExactDescription(const QString &text) const
{
    const auto key = normalizeWidthAndCase(text);
    if (list.acceptsMultipleCodes || list.acceptsAnyText || key.isEmpty())
        return {};
    QVariant matchingRow;
    for (const auto &entry : entries) {
        if (!entry.hasDescription(key))
            continue;
        if (matchingRow.isValid())
            return {};
        matchingRow = entry.record;
    }
    return matchingRow;
}

QVariantList SearchableCodeRecords::findAll(const QString &codes, QStringList *invalid) const
{
    QVariantList matchingRows;
    for (const auto &code : list.acceptsMultipleCodes ? codes.split(u',', Qt::SkipEmptyParts) : QStringList{codes}) {
        if (const auto row = find(code); row.isValid())
            matchingRows.append(row);
        else if (invalid && !code.trimmed().isEmpty())
            invalid->append(code.trimmed());
    }
    return matchingRows;
}

QVariant SearchableCodeRecords::findBestMatch(const QString &text,
                                              const std::function<bool(const QVariant &)> &isShown) const
{
    const auto key = normalizeWidthAndCase(text);
    if (key.isEmpty())
        return {};
    if (const auto exactMatch = find(text); exactMatch.isValid())
        return exactMatch;
    const auto matches = [&](const Entry &entry) {
        return (list.isServerSearch || std::any_of(entry.searchTexts.begin(), entry.searchTexts.end(),
                                                   [&key](const QString &text) { return text.startsWith(key); })) &&
               (!isShown || isShown(entry.record));
    };
    const auto firstMatch = std::find_if(entries.begin(), entries.end(), matches);
    return firstMatch == entries.end() ? QVariant() : firstMatch->record;
}

QVariantList SearchableCodeRecords::categoriesOfRow(const QVariant &row) const
{
    QVariantList categories;
    const auto rowEntry =
        std::find_if(entries.begin(), entries.end(), [&row](const Entry &entry) { return entry.record == row; });
    for (int i = rowEntry == entries.end() ? -1 : rowEntry->parentIndex; i >= 0; i = entries[i].parentIndex)
        categories.prepend(entries[i].record);
    return categories;
}

static QString joinFieldTextOfRows(const QVariantList &rows, const char *field)
{
    QStringList fieldTexts;
    for (const auto &row : rows)
        fieldTexts.append(valueToText(localizedValue(row, field)));
    return fieldTexts.join(u',');
}

QString joinCodes(const CodeListDefinition &list, const QVariantList &rows)
{
    return joinFieldTextOfRows(rows, list.key);
}
QString joinDescriptions(const CodeListDefinition &list, const QVariantList &rows)
{
    return joinFieldTextOfRows(rows, list.descript);
}

bool isCodeInLocalTables(const CodeListDefinition &list, const QString &code, const QVariant &row)
{
    const auto *table = list.tableIncludingDisabledCodes ? RecordType::findByName(list.tableIncludingDisabledCodes)
                                                         : RecordType::of(row.metaType());
    if (list.tableIncludingDisabledCodes && !table) // the name is a catalogue of TranslateTable
        return findCodeRowByCondition<TranslateTable>("catalog = ? AND code = ? COLLATE NOCASE",
                                                      {list.tableIncludingDisabledCodes, code})
            .has_value();
    if (!codeTableTypes().contains(table))
        return false;
    const HotelIds hotel;
    QVariantList values{hotel.group.toDouble(), hotel.hotel.toDouble(), code};
    auto sql = "SELECT 1 FROM " + table->name + " WHERE hotelGroupId = ? AND hotelId = ? AND code = ? COLLATE NOCASE";
    if (table->field("parentCode")) { // this table contains the codes of many catalogues
        sql += " AND parentCode = ?";
        values << value(row, "parentCode");
    }
    return Database::getInstance().value(sql, values).isValid();
}
