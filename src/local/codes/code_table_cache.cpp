#include "local/codes/code_table_cache.h"

std::function<LoggedInUser()> getLoggedInUser = [] { return LoggedInUser(); }; // the session replaces it

CodeTableCache *CodeTableCache::instance()
{
    static CodeTableCache cache;
    return &cache;
}

void CodeTableCache::invalidate()
{
    instance()->cache.clear();
    Q_EMIT instance()->changed();
}

QByteArray CodeTableCache::queryCacheKey(const RecordType &type, const QString &condition, const QVariantList &values)
{
    constexpr char beforeNullText = '\1', beforeText = '\0';
    QByteArray key = type.name + ' ' + condition.toUtf8();
    for (const auto &value : values) {
        const QString text = value.toString();
        key += text.isNull() ? beforeNullText : beforeText; // a null text gives other rows than an empty one
        key += text.toUtf8();
    }
    return key;
}

QString CodeTableCache::whereAndOrderClause(const QString &condition)
{
    const bool hasOrder = condition.contains(QLatin1String("ORDER BY"));
    const QLatin1String storageOrder(" ORDER BY rowid");
    return QLatin1String("WHERE ") + condition + (hasOrder ? QLatin1String() : storageOrder);
}
