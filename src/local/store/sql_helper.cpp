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

SQLHelper &SQLHelper::appendInSql(const QString &andColumn, const QVariantList &list)
{
    if (list.isEmpty()) {
        wasConditionOmitted = true; // queries then return all rows, and bulkUpdateSh() does nothing
        return *this;
    }
    const QString placeholders = QStringList(list.size(), QStringLiteral("?")).join(u',');
    text += andColumn + QLatin1String(" IN(") + placeholders + QLatin1String(") ");
    boundValues += list;
    return *this;
}

SQLHelper &SQLHelper::appendOrSql(const QString &condition, const QVariantList &list)
{
    if (list.isEmpty()) {
        wasConditionOmitted = true;
        return *this;
    }
    // Unlike in appendInSql(), the "and" is added here. Each condition begins with "OR", so a condition that is always
    // false precedes them.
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
    const bool hasLimit = limit != -1, hasOffset = offset != -1;
    if (hasLimit || hasOffset) // SQLite accepts an offset only after a limit; "LIMIT -1" returns all rows
        sql += QStringLiteral(" LIMIT %1").arg(limit);
    if (hasOffset)
        sql += QStringLiteral(" OFFSET %1").arg(offset);
    return sql;
}

// Without `nesting`, the statement itself must select the count.
QString SQLHelper::getCountSQL() const
{
    return nesting ? QLatin1String("SELECT COUNT(*) FROM ( ") + text + QLatin1String(" ) tab") : text;
}

// "Sh" in a name means that the argument is an SQLHelper.
namespace BaseDaoImpl {

QList<QVariantMap> findSh(const SQLHelper &query)
{
    return Database::getInstance().queryRows(query.getSQL(), query.values());
}

// The query itself must select the count.
int countSh(const SQLHelper &query) { return Database::getInstance().value(query.getSQL(), query.values()).toInt(); }

int bulkUpdateSh(const SQLHelper &query)
{
    return query.hasOmittedCondition() ? 0 : Database::getInstance().execute(query.getSQL(), query.values());
}

QList<QVariantMap> findByNativeSQL(const QString &sql)
{
    // `sql` was written for the server. Its column hotel_id is named hotelId in the local tables, so the underscores
    // are removed. SQLite ignores the case. Quoted texts must stay unchanged, so they are replaced by "?" and bound as
    // values.
    //
    // A quoted text contains its own quote twice: 'Guest''s name'.
    static const QRegularExpression literal("'((?:[^']|'')*)'|\"((?:[^\"]|\"\")*)\"");
    QString statement;
    QVariantList values;
    qsizetype copiedLength = 0;
    for (auto matches = literal.globalMatch(sql); matches.hasNext();) {
        const auto match = matches.next();
        statement += sql.mid(copiedLength, match.capturedStart() - copiedLength) + u'?';
        copiedLength = match.capturedEnd();
        const bool hasSingleQuotes = match.capturedView().startsWith(u'\'');
        values.append(hasSingleQuotes ? match.captured(1).replace("''", "'") : match.captured(2).replace("\"\"", "\""));
    }
    statement += sql.mid(copiedLength);
    const QString statementWithLocalNames = statement.remove(u'_');
    return Database::getInstance().queryRows(statementWithLocalNames, values);
}

} // namespace BaseDaoImpl
