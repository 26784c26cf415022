#include "hotel/calls/sql.h"

#include "base/date_utils.h"
#include "remote/service.h"

QString quoteSqlText(const QString &text)
{
    QString literal(1, u'\'');
    for (const QChar c : text) {
        // A backslash could escape the quote after it.
        const bool isRemoved = c == u'\\' || c.category() == QChar::Other_Control;
        if (!isRemoved)
            literal += c;
        if (c == u'\'') // quotes are doubled
            literal += c;
    }
    return literal + u'\'';
}

static QString formatSqlValue(const QVariant &value)
{
    static const QString null = QStringLiteral("NULL");
    switch (value.typeId()) {
    case QMetaType::UnknownType:
        return null;
    case QMetaType::QStringList:
    case QMetaType::QVariantList: {
        QStringList items;
        for (const auto &item : value.toList())
            items += formatSqlValue(item);
        return items.isEmpty() ? null : items.join(u','); // "IN (NULL)" matches nothing
    }
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
        return value.toString();
    case QMetaType::QDateTime:
        return value.toDateTime().isValid() ? quoteSqlText(DateUtils::format(value, DateUtils::dateAndSecondsMask))
                                            : null;
    }
    if (value.typeId() == QMetaType::Double || value.metaType() == QMetaType::fromType<Num>()) {
        const Num number = value.value<Num>();
        return std::isfinite(number.toDouble()) ? number.toString() : null;
    }
    return quoteSqlText(value.toString());
}

QString bindSqlValues(QStringView text, const QVariantList &values)
{
    QString result;
    qsizetype nextValueIndex = 0;
    for (const QChar c : text) {
        if (c == u'?' && nextValueIndex < values.size())
            result += formatSqlValue(values[nextValueIndex++]);
        else
            result += c;
    }
    return result;
}

QString phoneConditionWithPlaceholder(const QString &column)
{
    return QStringLiteral("replace(replace(%1, ' ', ''), '-', '') = replace(replace(?, ' ', ''), '-', '')").arg(column);
}

// Fills in the ids of the logged-in hotel.
QString fromatSql(QString text)
{
    const HotelIds hotel;
    return text.replace(QLatin1String("#HOTEL_GROUP_ID#"), hotel.group.toString())
        .replace(QLatin1String("#HOTEL_ID#"), hotel.hotel.toString());
}
