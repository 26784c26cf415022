#pragma once

#include "local/codes/code_tables.h"
#include "local/store/database.h"
#include "remote/service.h"

// The data of the logged-in user that the functions for code tables need.
struct LoggedInUser
{
    QString code;
    bool isGroupLogin = false; // logged in to the hotel group, not to a hotel
};
// The user's session sets this function when its static variables are initialised, because this folder can't include
// the session.
extern std::function<LoggedInUser()> getLoggedInUser;

// Caches rows of the main database until the tables change.
class CodeTableCache : public QObject
{
    Q_OBJECT

public:
    static CodeTableCache *instance();
    // Must be called after writing to the tables.
    static void invalidate();

    // Returns the rows that match a condition: findRows<CodeBase>("code = ? ORDER BY id", {code}). Without ORDER BY,
    // they are in the order in which they were stored.
    template <IsRecord T>
    static QList<T> findRows(const QString &condition, const QVariantList &values)
    {
        const QByteArray key = queryCacheKey(RecordType::of<T>(), condition, values);
        if (const auto *cachedRows = instance()->cache.object(key))
            return *static_cast<const QList<T> *>(cachedRows->constData());
        const auto found = Database::getInstance().select<T>(whereAndOrderClause(condition), values);
        instance()->cache.insert(key, new QVariant(QVariant::fromValue(found)));
        return found;
    }

Q_SIGNALS:
    void changed(); // the tables have changed, so displayed codes must be read again

private:
    static QByteArray queryCacheKey(const RecordType &type, const QString &condition, const QVariantList &values);
    static QString whereAndOrderClause(const QString &condition);
    QCache<QByteArray, QVariant> cache{20000}; // the latest 20,000 results; each contains a QList<T>
};

// Returns the rows of a hotel, by default the logged-in one: findCodeRowsByCondition<CodeReason>("isHalt = 'F'"). The
// condition "1" matches all rows.
template <IsRecord T>
QList<T> findCodeRowsByCondition(const QString &condition = QStringLiteral("1"), const QVariantList &values = {},
                                 const HotelIds &hotel = {})
{
    return CodeTableCache::findRows<T>(QLatin1String("hotelGroupId = ? AND hotelId = ? AND ") + condition,
                                       QVariantList{hotel.group.toDouble(), hotel.hotel.toDouble()} + values);
}

// Returns the first of these rows.
template <IsRecord T>
std::optional<T> findCodeRowByCondition(const QString &condition, const QVariantList &values = {},
                                        const HotelIds &hotel = {})
{
    const auto rows = findCodeRowsByCondition<T>(condition, values, hotel);
    return rows.isEmpty() ? std::nullopt : std::optional(rows.first());
}
