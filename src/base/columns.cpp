#include "base/columns.h"

#include "base/record.h"

QString fieldName(const QString &column)
{
    if (column.startsWith(u"c_0x")) // paints the row
        return column;
    QString name;
    bool capital = false;
    for (const QChar letter : column) {
        if (letter != u'_')
            name += capital ? letter.toUpper() : letter;
        capital = letter == u'_';
    }
    return name;
}

QVariantMap byFieldName(const QVariant &row)
{
    QVariantMap fields;
    const auto columns = toMap(row);
    for (auto column = columns.begin(); column != columns.end(); ++column)
        fields.insert(fieldName(column.key()), *column);
    return fields;
}
