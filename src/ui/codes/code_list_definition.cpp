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
    if (!searchesDescriptions || std::ranges::count_if(entries, matchesDescription) != 1)
        return {};
    return std::ranges::find_if(entries, matchesDescription)->record;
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
        if (matchingRow.isValid()) // there are several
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

QStringList SearchableCodeRecords::findUnlistedCodes(const QString &codes) const
{
    QStringList unlistedCodes;
    findAll(codes, &unlistedCodes);
    return unlistedCodes;
}

QVariant SearchableCodeRecords::findBestMatch(const QString &text,
                                              const std::function<bool(const QVariant &)> &isShown) const
{
    const auto key = normalizeWidthAndCase(text);
    if (key.isEmpty())
        return {};
    if (const auto exactMatch = find(text); exactMatch.isValid())
        return exactMatch;
    const auto beginsWithKey = [&key](const QString &searchText) { return searchText.startsWith(key); };
    for (const auto &entry : entries) {
        // If the server has done the search, all records match.
        const bool isMatch = list.isServerSearch || std::ranges::any_of(entry.searchTexts, beginsWithKey);
        if (isMatch && (!isShown || isShown(entry.record)))
            return entry.record;
    }
    return {};
}

QVariantList SearchableCodeRecords::categoriesOfRow(const QVariant &row) const
{
    const auto rowEntry =
        std::find_if(entries.begin(), entries.end(), [&row](const Entry &entry) { return entry.record == row; });
    if (rowEntry == entries.end())
        return {};
    QVariantList categories;
    for (int i = rowEntry->parentIndex; i >= 0; i = entries[i].parentIndex)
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
    const auto *tableName = list.tableIncludingDisabledCodes;
    const auto *table = tableName ? RecordType::findByName(tableName) : RecordType::of(row.metaType());
    const bool isCatalogueOfTranslateTable = tableName && !table;
    if (isCatalogueOfTranslateTable)
        return findCodeRowByCondition<TranslateTable>("catalog = ? AND code = ? COLLATE NOCASE", {tableName, code})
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
