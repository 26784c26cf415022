#include "local/store/storage.h"

#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTemporaryFile>
#include <fcntl.h>

static QString selectedStorageFolder;
static std::function<void(const QString &, const QString &)> dataLossHandler;

namespace {

// The free disk space that the program needs, in bytes. It is enough for all code tables of a large hotel.
constexpr qint64 requiredDatabaseDiskSpace = 64 * 1024 * 1024;

bool canWriteDatabases(const QString &folder)
{
    const QDir databases(folder + u'/' + QLatin1String(FilePathUtil::DB_DIRECTORY));
    QTemporaryFile diskSpaceTestFile(databases.filePath("disk-space-test"));
    if (!QDir().mkpath(databases.path()) || !diskSpaceTestFile.open())
        return false;
    const bool hasEnoughSpace = posix_fallocate(diskSpaceTestFile.handle(), 0, requiredDatabaseDiskSpace) == 0;
    if (!hasEnoughSpace)
        return false;
    const auto files = databases.entryInfoList({"*.db"}, QDir::Files);
    return std::all_of(files.begin(), files.end(), [](const QFileInfo &file) { return file.isWritable(); });
}

void copyFolderExceptLogFiles(const QDir &from, const QDir &to)
{
    for (const auto &entry : from.entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot | QDir::NoSymLinks)) {
        const auto targetPath = to.filePath(entry.fileName());
        if (!entry.isDir()) {
            QFile::copy(entry.filePath(), targetPath);
            QFile::setPermissions(targetPath, QFile::ReadOwner | QFile::WriteOwner); // the original may be read-only
        } else if (entry.fileName() != QLatin1String("log")) {
            QDir().mkpath(targetPath);
            copyFolderExceptLogFiles(entry.filePath(), targetPath);
        }
    }
}

} // namespace

QString storageFolder()
{
    if (selectedStorageFolder.isEmpty())
        selectedStorageFolder = qEnvironmentVariable("MIVO_STORAGE");
    if (selectedStorageFolder.isEmpty())
        selectedStorageFolder =
            QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + QLatin1String("/mivo");
    return selectedStorageFolder;
}

void setStorageFolder(const QString &folder) { selectedStorageFolder = folder; }

// Returns true if the storage folder can't be written, even if there is no other folder.
bool useMemoryIfDiskUnwritable()
{
    const auto folder = storageFolder();
    if (canWriteDatabases(folder))
        return false;
    static std::unique_ptr<QTemporaryDir> memoryFolder; // its folder is deleted when the program ends
    // The first two folders are usually in memory, and the last one is on some systems.
    for (const auto &parentFolder :
         {qEnvironmentVariable("XDG_RUNTIME_DIR"), QStringLiteral("/dev/shm"), QDir::tempPath()}) {
        if (parentFolder.isEmpty()) // XDG_RUNTIME_DIR isn't set
            continue;
        memoryFolder = std::make_unique<QTemporaryDir>(parentFolder + "/mivo-");
        const bool isUsable = memoryFolder->isValid() && canWriteDatabases(memoryFolder->path());
        if (!isUsable)
            continue;
        copyFolderExceptLogFiles(folder, memoryFolder->path());
        setStorageFolder(memoryFolder->path());
        return true;
    }
    return true; // the program still uses the storage folder, and reads what it contains
}

void renameDamagedFile(const QString &path)
{
    QString renamedPath = path + QLatin1String(".damaged");
    for (int i = 2; QFile::exists(renamedPath); ++i)
        renamedPath = path + QLatin1String(".damaged") + QString::number(i);
    // If it is an SQLite database, it may consist of several files. The one ending in "-wal" contains the last changes.
    for (const auto *suffix : {"-wal", ""})
        QFile::rename(path + QLatin1String(suffix), renamedPath + QLatin1String(suffix));
    QFile::remove(path + QLatin1String("-shm"));
    reportDamagedFile(path, renamedPath);
}

void setDataLossHandler(std::function<void(const QString &path, const QString &renamedPath)> handler)
{
    dataLossHandler = std::move(handler);
}

void reportDamagedFile(const QString &path, const QString &renamedPath)
{
    qWarning().noquote() << "damaged:" << path << "kept as:" << renamedPath;
    if (dataLossHandler)
        dataLossHandler(path, renamedPath);
}

// Returns a path, not a URL. Creates the folder if necessary.
QString FilePathUtil::getDBUrl(const QString &file)
{
    const QString folder = storageFolder() + u'/' + QLatin1String(DB_DIRECTORY);
    QDir().mkpath(folder);
    return QDir::toNativeSeparators(folder + u'/' + file);
}
