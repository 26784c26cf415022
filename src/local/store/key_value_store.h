#pragma once

#include "base/record.h"

struct LocalStore : Record
{
    Q_GADGET
    Q_CLASSINFO("file", "LocalStore.db")
    Q_CLASSINFO("id", "auto")
    FIELD(int, id)
    FIELD(QString, key)
    FIELD(QString, value)
};

// The settings of this workstation: plain texts by name. Those of the hotel are system options.
namespace EncryptedLocalStoreUtil {
inline const QString LAST_GROUP_CODE = QStringLiteral("lastGroupCode");
inline const QString GROUP_AND_HOTEL_IDS = QStringLiteral("groupAndHotelIds"); // "_" and a hotel code follow
inline const QString HOTEL_OR_GROUP_CODE = QStringLiteral("hotelOrGroupCode");
inline const QString DB_BUILD_FLAG = QStringLiteral("db_build_flag"); // "true": fetch every code table again
inline const QString LAST_IS_TRAIN = QStringLiteral("last_is_train"); // whose code tables are here
inline const QString URL = QStringLiteral("url");
inline const QString PRINTER = QStringLiteral("printer");
inline const QString FLASHPRINT = QStringLiteral("flashprint");
inline QString SKIN(const QString &userCode) { return QStringLiteral("skin_") + userCode; }
inline QString FONT(const QString &userCode) { return QStringLiteral("font_") + userCode; }

// The empty text for a key that was never set.
QString getItem(const QString &key);
bool hasItem(const QString &key);
// A null key does nothing here and in deleteItem().
void setItem(const QString &key, const QString &value);
void deleteItem(const QString &key);
// What begins with the prefix, in whatever case.
QList<LocalStore> getItemList(const QString &prefix = {});
void reset(const QString &version = QStringLiteral(""));
} // namespace EncryptedLocalStoreUtil
