#pragma once

#include <QVariant>

// Builds SQL text for the server. To prevent SQL injection, user input must always pass through these functions.

// Returns the text in single quotes, with quotes doubled and without backslashes and control characters.
QString quoteSqlText(const QString &text);

// Replaces each "?" with a value: texts as literals, numbers bare, dates as 'YYYY-MM-DD hh:mm:ss', lists as items
// separated by commas for "IN (?)". Unset values and empty lists become NULL, which equals nothing.
//     bindSqlValues(u"a.sta = ? AND b.name LIKE ?", {sta, pattern})
QString bindSqlValues(QStringView text, const QVariantList &values);

// Returns an SQL condition that compares a column with a phone number, ignoring blanks and hyphens. The number isn't
// included: pass it to bindSqlValues(), which replaces the "?".
QString phoneConditionWithPlaceholder(const QString &column);

// Formats an SQL text: replaces "#HOTEL_GROUP_ID#" and "#HOTEL_ID#" with the ids of the logged-in hotel.
QString fromatSql(QString text);
