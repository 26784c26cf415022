#include "base/column_names.h"

#include "base/record.h"

QString columnToFieldName(const QString &column)
{
    if (column.startsWith(u"c_0x")) // a column such as "c_0xCC6666" defines the row's colour
        return column;
    QString name;
    bool isNextCapital = false;
    for (const QChar letter : column) {
        if (letter != u'_')
            name += isNextCapital ? letter.toUpper() : letter;
        isNextCapital = letter == u'_';
    }
    return name;
}

QVariantMap convertRowKeysToFieldNames(const QVariant &row)
{
    QVariantMap fields;
    const auto columns = toMap(row);
    for (auto column = columns.begin(); column != columns.end(); ++column)
        fields.insert(columnToFieldName(column.key()), *column);
    return fields;
}
