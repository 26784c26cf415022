#include "local/storage.h"

#include <QDir>
#include <QStandardPaths>

static QString chosenFolder;

QString storageFolder()
{
    if (chosenFolder.isEmpty())
        chosenFolder = qEnvironmentVariable("MIVO_STORAGE");
    if (chosenFolder.isEmpty())
        chosenFolder = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + QLatin1String("/mivo");
    return chosenFolder;
}

void setStorageFolder(const QString &folder) { chosenFolder = folder; }

QString FilePathUtil::getDBUrl(const QString &file)
{
    const QString folder = storageFolder() + u'/' + QLatin1String(DB_DIRECTORY);
    QDir().mkpath(folder);
    return QDir::toNativeSeparators(folder + u'/' + file);
}
