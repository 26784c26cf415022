#pragma once

#include <QVariant>

// Text for conditions and statements that the server runs. What somebody typed enters it through these only.

// The text in single quotes: quotes doubled, backslashes and control characters left out.
QString sqlLiteral(const QString &text);

// Puts a value in the place of each "?": texts as literals, numbers bare, dates as 'YYYY-MM-DD hh:mm:ss', the items of
// a list side by side for "IN (?)". What is unset, and a list without items, becomes NULL, which nothing equals.
//     sqlText("a.sta = ? AND b.name LIKE ?", {sta, '%' + typed + '%'})
QString bindSqlValues(QStringView text, const QVariantList &values);

// Whether a column has the telephone number that takes the place of "?", whoever wrote blanks or hyphens into it.
QString phoneCondition(const QString &column);

// Fills "#HOTEL_GROUP_ID#" and "#HOTEL_ID#" with the ids of the logged-in hotel.
QString fromatSql(QString text);
