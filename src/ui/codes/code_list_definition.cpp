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
    addEntries(rows);
}

void SearchableCodeRecords::addEntries(const QVariantList &rows, int parentIndex)
{
    for (const auto &row : rows) {
        const auto searchText = [&row](const char *field) {
            return field ? normalizeWidthAndCase(valueToText(value(row, field))) : QString();
        };
        const auto &[firstSearchedField, secondSearchedField] = list.searchedFields;
        const int index = int(entries.size());
        entries.push_back({row,
                           parentIndex,
                           {searchText(list.key), searchText(firstSearchedField), searchText(secondSearchedField)}});
        if (list.hasCategories)
            addEntries(value(row, "children").value<QVariantList>(), index);
    }
}

QVariant SearchableCodeRecords::find(const QString &code) const
{
    const auto normalizedCode = normalizeWidthAndCase(code);
    if (normalizedCode.isEmpty())
        return {};
    for (const auto &entry : entries)
        if (entry.code() == normalizedCode)
            return entry.record;
    // The codes of these lists are numbers that the user doesn't know. They type a name or a room number instead.
    const bool mayBeDescription = list.isServerSearch || (list.acceptsMultipleCodes && list.inputHidesCode);
    return mayBeDescription ? findOnlyRecordWithDescription(normalizedCode) : QVariant();
}

QVariant SearchableCodeRecords::findByExactDescription(const QString &text) const
{
    const auto description = normalizeWidthAndCase(text);
    const bool hasSingleCode = !list.acceptsMultipleCodes && !list.acceptsAnyText;
    return hasSingleCode && !description.isEmpty() ? findOnlyRecordWithDescription(description) : QVariant();
}

QVariant SearchableCodeRecords::findOnlyRecordWithDescription(const QString &normalizedDescription) const
{
    QVariant matchingRow;
    for (const auto &entry : entries) {
        if (!entry.hasDescription(normalizedDescription))
            continue;
        if (matchingRow.isValid()) // there are several
            return {};
        matchingRow = entry.record;
    }
    return matchingRow;
}

QVariantList SearchableCodeRecords::findAll(const QString &codes, QStringList *invalid) const
{
    const auto singleCodes = list.acceptsMultipleCodes ? codes.split(u',', Qt::SkipEmptyParts) : QStringList{codes};
    QVariantList matchingRows;
    for (const auto &code : singleCodes) {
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
    const auto typedText = normalizeWidthAndCase(text);
    if (typedText.isEmpty())
        return {};
    if (const auto exactMatch = find(text); exactMatch.isValid())
        return exactMatch; // even if it is hidden, because a longer code must not take its place
    const auto beginsWithTypedText = [&](const QString &searchText) { return searchText.startsWith(typedText); };
    for (const auto &entry : entries) {
        // If the server has done the search, all records match.
        const bool isMatch = list.isServerSearch || std::ranges::any_of(entry.searchTexts, beginsWithTypedText);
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
    // A name such as "rate_code", which isn't a record type, is a catalogue in the table TranslateTable.
    const bool isCatalogue = tableName && !table;
    if (isCatalogue)
        return findCodeRowByCondition<TranslateTable>("catalog = ? AND code = ? COLLATE NOCASE", {tableName, code})
            .has_value();
    const bool isTableOnWorkstation = codeTableTypes().contains(table);
    if (!isTableOnWorkstation)
        return false;
    const HotelIds currentHotel; // initialized with the ids of the user's hotel
    QVariantList values{currentHotel.group.toDouble(), currentHotel.hotel.toDouble(), code};
    auto sql = "SELECT 1 FROM " + table->name + " WHERE hotelGroupId = ? AND hotelId = ? AND code = ? COLLATE NOCASE";
    const bool containsManyCatalogues = table->field("parentCode"); // the field is the catalogue of a code
    if (containsManyCatalogues) {
        sql += " AND parentCode = ?";
        values << value(row, "parentCode");
    }
    return Database::getInstance().value(sql, values).isValid();
}
