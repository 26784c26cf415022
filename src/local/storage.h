#pragma once

#include <QString>

// The user's storage folder. The environment variable MIVO_STORAGE or setStorageFolder() puts it elsewhere, for tests
// and for a second program on one workstation.
QString storageFolder();
void setStorageFolder(const QString &folder);

namespace FilePathUtil {
inline constexpr auto DB_DIRECTORY = "db";

// The native path of a database file; its folder is made when it is missing.
QString getDBUrl(const QString &file);
} // namespace FilePathUtil
