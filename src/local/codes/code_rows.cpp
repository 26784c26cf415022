#include "local/codes/code_rows.h"

std::function<LocalUser()> localUser = [] { return LocalUser(); };

CodeRows *CodeRows::object()
{
    static CodeRows rows;
    return &rows;
}

void CodeRows::renew()
{
    object()->known.clear();
    Q_EMIT object()->changed();
}

QByteArray CodeRows::keyOf(const RecordType &type, const QString &condition, const QVariantList &values)
{
    QByteArray key = type.name + ' ' + condition.toUtf8();
    for (const auto &value : values) {
        const QString text = value.toString();
        key += (text.isNull() ? '\1' : '\0') + text.toUtf8();
    }
    return key;
}

QString CodeRows::where(const QString &condition)
{
    return QLatin1String("WHERE ") + condition +
           (condition.contains(QLatin1String("ORDER BY")) ? QString() : QStringLiteral(" ORDER BY rowid"));
}
