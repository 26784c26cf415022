#pragma once

#include <QString>
#include <functional>

// The folder for the user's local data. The environment variable MIVO_STORAGE or setStorageFolder() selects another
// one, for tests or for a second instance on the same workstation.
QString storageFolder();
void setStorageFolder(const QString &folder);

// If the storage folder can't be written, for example because the disk is full, copies it to memory and returns true.
// The program can then be used, but its local data is lost when it exits. Also returns true if there is no memory for
// the copy.
bool useMemoryIfDiskUnwritable();

// Renames a damaged file, so that the program can create a new one.
void renameDamagedFile(const QString &path);
// Sets the function that informs the user of lost data. It gets the path of the damaged file, and its new path after
// the renaming. Any thread may call it.
void setDataLossHandler(std::function<void(const QString &path, const QString &renamedPath)> handler);
// Calls this function. If the file wasn't renamed, both paths are the same.
void reportDamagedFile(const QString &path, const QString &renamedPath);

namespace FilePathUtil {
inline constexpr auto DB_DIRECTORY = "db";

// Returns the path of a database file, not a URL. Creates its folder if necessary.
QString getDBUrl(const QString &file);
} // namespace FilePathUtil
