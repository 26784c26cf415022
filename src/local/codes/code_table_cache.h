#pragma once

#include "local/codes/code_tables.h"
#include "local/store/database.h"
#include "remote/service.h"

// Who reads, as far as it matters here; told by the session.
struct LocalUser
{
    QString code;
    bool isGroupLogin = false; // logged in to the hotel group, not to a hotel
};
extern std::function<LocalUser()> localUser;

// What was read from the main database stays in memory until the tables change.
class CodeTableCache : public QObject
{
    Q_OBJECT

public:
    static CodeTableCache *instance();
    // To be called by whoever has written the tables.
    static void invalidate();

    // The type's rows in their stored order, or in the condition's: rows<CodeBase>("code = ? ORDER BY id", {code}).
    template <IsRecord T>
    static QList<T> rows(const QString &condition, const QVariantList &values)
    {
        const QByteArray key = cacheKey(RecordType::of<T>(), condition, values);
        if (const auto *known = instance()->cache.object(key))
            return *static_cast<const QList<T> *>(known->constData());
        const auto found = Database::getInstance().select<T>(where(condition), values);
        instance()->cache.insert(key, new QVariant(QVariant::fromValue(found)));
        return found;
    }

Q_SIGNALS:
    void changed();

private:
    static QByteArray cacheKey(const RecordType &type, const QString &condition, const QVariantList &values);
    static QString where(const QString &condition);
    QCache<QByteArray, QVariant> cache{20000};
};

// The rows of a hotel, the logged-in one unless others are given: codeRows<CodeReason>("isHalt = 'F'").
template <IsRecord T>
QList<T> codeRows(const QString &condition = QStringLiteral("1"), const QVariantList &values = {},
                  const HotelIds &hotel = {})
{
    return CodeTableCache::rows<T>(QLatin1String("hotelGroupId = ? AND hotelId = ? AND ") + condition,
                                   QVariantList{hotel.group.toDouble(), hotel.hotel.toDouble()} + values);
}

template <IsRecord T>
std::optional<T> codeRow(const QString &condition, const QVariantList &values = {}, const HotelIds &hotel = {})
{
    const auto rows = codeRows<T>(condition, values, hotel);
    return rows.isEmpty() ? std::nullopt : std::optional(rows.first());
}
