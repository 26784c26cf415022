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

// Reads and writes the settings of this workstation. Despite the name, they aren't encrypted. For settings of the whole
// hotel, see local/options.h.
namespace EncryptedLocalStoreUtil {
inline const QString LAST_GROUP_CODE = QStringLiteral("lastGroupCode"); // not used
// The hotel group's id and the hotel's id. "_" and the hotel's code must be added to this key.
inline const QString GROUP_AND_HOTEL_IDS = QStringLiteral("groupAndHotelIds");
inline const QString HOTEL_OR_GROUP_CODE = QStringLiteral("hotelOrGroupCode"); // the hotel that the user has selected
inline const QString DB_BUILD_FLAG = QStringLiteral("db_build_flag");          // "true": fetch all code tables again
inline const QString LAST_IS_TRAIN = QStringLiteral("last_is_train"); // "true" if the code tables are for training
inline const QString URL = QStringLiteral("url");                     // not used
inline const QString PRINTER = QStringLiteral("printer");             // the printer's name
inline const QString FLASHPRINT = QStringLiteral("flashprint"); // "N": this program prints, not the device gateway
inline QString SKIN(const QString &userCode) { return QStringLiteral("skin_") + userCode; }
inline QString FONT(const QString &userCode) { return QStringLiteral("font_") + userCode; }

// Returns an empty text for an unknown key.
QString getItem(const QString &key);
bool hasItem(const QString &key);
// These two functions do nothing if the key is a null QString.
void setItem(const QString &key, const QString &value);
void deleteItem(const QString &key);
// Sets DB_BUILD_FLAG, so that the next synchronisation fetches all code tables.
void fetchAllCodeTablesAtNextSync();
// Returns all settings whose key begins with the prefix, ignoring case.
QList<LocalStore> getItemList(const QString &prefix = {});
// Only stores the version. No setting is reset.
void reset(const QString &version = QStringLiteral(""));
} // namespace EncryptedLocalStoreUtil
