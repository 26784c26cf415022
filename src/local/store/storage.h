#pragma once

#include <QString>
#include <functional>

// The user's storage folder. The environment variable MIVO_STORAGE or setStorageFolder() puts it elsewhere, for tests
// and for a second program on one workstation.
QString storageFolder();
void setStorageFolder(const QString &folder);

// Where the disk is full or can't be written, the program works on a copy in memory, so that nobody is kept from their
// work. Answers whether it had to; what is stored then lasts until the program ends.
bool useMemoryIfDiskUnwritable();

// Keeps a damaged file beside its place, where a new one can be made.
void quarantineFile(const QString &path);
// Hears, on any thread, the path of each file of which something was lost, and where the damaged one is.
void setDataLossHandler(std::function<void(const QString &path, const QString &kept)> handler);
void reportDataLoss(const QString &path, const QString &kept);

namespace FilePathUtil {
inline constexpr auto DB_DIRECTORY = "db";

// The native path of a database file; its folder is made when it is missing.
QString getDBUrl(const QString &file);
} // namespace FilePathUtil
