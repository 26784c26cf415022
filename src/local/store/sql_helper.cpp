#include "local/store/sql_helper.h"

#include <QRegularExpression>

SQLHelper &SQLHelper::appendSql(const QString &sql)
{
    text += sql;
    return *this;
}

SQLHelper &SQLHelper::insertValue(const QVariant &value)
{
    boundValues.append(value);
    return *this;
}

SQLHelper &SQLHelper::appendInSql(const QString &column, const QVariantList &list)
{
    wasConditionOmitted |= list.isEmpty();
    if (!list.isEmpty())
        text += column + QLatin1String(" IN(") + QStringList(list.size(), QStringLiteral("?")).join(u',') +
                QLatin1String(") ");
    boundValues += list;
    return *this;
}

SQLHelper &SQLHelper::appendOrSql(const QString &condition, const QVariantList &list)
{
    wasConditionOmitted |= list.isEmpty();
    if (!list.isEmpty())
        text += QLatin1String(" and ( 1=2") + condition.repeated(list.size()) + QLatin1String(") ");
    boundValues += list;
    return *this;
}

void SQLHelper::setSql(const QString &sql)
{
    text = sql;
    boundValues.clear();
    wasConditionOmitted = false;
}

QString SQLHelper::getSQL() const
{
    QString sql = text;
    if (count != -1 || first != -1)
        sql += QStringLiteral(" LIMIT %1").arg(count);
    if (first != -1)
        sql += QStringLiteral(" OFFSET %1").arg(first);
    return sql;
}

QString SQLHelper::getCountSQL() const
{
    return nesting ? QLatin1String("SELECT COUNT(*) FROM ( ") + text + QLatin1String(" ) tab") : text;
}

namespace BaseDaoImpl {

QList<QVariantMap> findSh(const SQLHelper &query)
{
    return Database::getInstance().queryRows(query.getSQL(), query.values());
}

int countSh(const SQLHelper &query) { return Database::getInstance().value(query.getSQL(), query.values()).toInt(); }

int bulkUpdateSh(const SQLHelper &query)
{
    return query.hasOmittedCondition() ? 0 : Database::getInstance().execute(query.getSQL(), query.values());
}

QList<QVariantMap> findByNativeSQL(const QString &sql)
{
    // Removes the underscores from the names, because the column hotel_id of the server is named hotelId in the local
    // tables. Quoted texts must stay unchanged, so they are replaced by "?" and bound as values.
    static const QRegularExpression literal("'((?:[^']|'')*)'|\"((?:[^\"]|\"\")*)\"");
    QString text;
    QVariantList values;
    qsizetype end = 0;
    for (auto matches = literal.globalMatch(sql); matches.hasNext();) {
        const auto match = matches.next();
        text += sql.mid(end, match.capturedStart() - end) + u'?';
        end = match.capturedEnd();
        const bool single = match.capturedView().startsWith(u'\'');
        values.append(single ? match.captured(1).replace("''", "'") : match.captured(2).replace("\"\"", "\""));
    }
    text += sql.mid(end);
    return Database::getInstance().queryRows(text.remove(u'_'), values);
}

} // namespace BaseDaoImpl
